// Places lights around a box, and converts the sliders of a spot light.
#pragma once

#include <optional>

#include "records/QelBoundingBox9.h"
#include "records/QelLight.h"

// Aims a spot light at a flat box and adjusts its cone. For a box with depth on all axes, the light
// is at (1, 1, 1) and aims at the origin.
void QelSpotLightFitToBox(QelLight* light, const QelBoundingBox9* box);

// None for a box with depth on all axes.
std::optional<QelVector3> QelPointLightPositionForFlatBox(const QelBoundingBox9& box);

// Position and target of a spot light over a plane, relative to the point that it lights.
struct QelSpotLightOffsets {
    QelVector3 position, target;
};
QelSpotLightOffsets QelSpotLightPlacementOverPlane(float a, float b, float c, float d);

// Puts the light on the sphere around the scaled box, aimed at its centre. For clients.
void QelLightPlaceOnBoundingSphere(QelLight* light, const QelVector3& direction,
                                   const QelVector3& scale, const QelBoundingBox9& box);

// Puts the light between the eye and the box, aimed at the box. Ignores image-based lights and flat
// boxes. For clients.
void QelLightPlaceBetweenEyeAndBox(QelLight* light, const QelPositionRecord& eye,
                                   const QelBoundingBox9& offsetBox, const QelBoundingBox9& box);

// The exponent for a slider at -100..100, and the slider for an exponent, half a step further. The
// second function builds a table on its first call: use it on the host's thread.
float QelSpotExponentFromSlider(float slider);
float QelSpotLightHotspotFromExponent(float exponent);
