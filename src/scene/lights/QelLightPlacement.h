// Places lights around a box, and converts the sliders of a spot light.
#pragma once

#include "records/QelBoundingBox9.h"
#include "records/QelLight.h"

// Aims a spot light at a flat box and opens its cone. A box with depth on all axes gets a light at
// (1, 1, 1) that looks at the origin.
void QelSpotLightFitToBox(QelLight* light, const QelBoundingBox9* box);

// False, with nothing written, for a box with depth on all axes.
bool QelPointLightPositionForFlatBox(QelVector3* position, const QelBoundingBox9& box);

// Where a spot light over a plane stands and aims, as offsets from the point that it lights.
void QelSpotLightPlacementOverPlane(QelVector3* position, QelVector3* target, float a, float b,
                                    float c, float d);

// Puts the light on the sphere around the scaled box, aimed at its centre.
void QelLightPlaceOnBoundingSphere(QelLight* light, float directionX, float directionY,
                                   float directionZ, const QelVector3& scale,
                                   const QelBoundingBox9& box);

// Puts the light between the eye and the box, aimed at the box. Leaves image-based lights and flat
// boxes alone.
void QelLightPlaceBetweenEyeAndBox(QelLight* light, const QelPositionRecord& eye,
                                   const QelBoundingBox9& offsetBox, const QelBoundingBox9& box);

// The exponent of a slider at -100..100, and the slider for an exponent, half a step further. The
// second builds a table on its first call: use it on the host's thread.
float QelSpotExponentFromSlider(float slider);
float QelSpotLightHotspotFromExponent(float exponent);
