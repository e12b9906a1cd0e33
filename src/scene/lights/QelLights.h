// Lights: making them, and where they stand.
#pragma once

#include "math/float4.h"
#include "records/QelBoundingBox9.h"
#include "records/QelLight.h"

// A light of the type "new" with the defaults. Like all functions here that make a light: null, and
// nothing added to a list, without memory.
QelLight* QelCreateLight();

// Append a light to the list and number it among those of its type. `castShadows` sets the field of
// that name, which marks a light that moves with the camera.
QelLight* QelAddInfiniteLight(QelLight** lights, float directionX, float directionY,
                              float directionZ, float r, float g, float b, bool castShadows,
                              float intensity, float softness);
QelLight* QelAddPointLight(QelLight** lights, float x, float y, float z, float r, float g, float b,
                           bool castShadows);
QelLight* QelAddSpotLight(QelLight** lights, float x, float y, float z, float r, float g, float b,
                          bool castShadows);

// The same without a list. A point light with a flat box is placed over it; a spot light with any
// box is aimed at it. `box` may be null.
QelLight* QelCreateInfiniteLight(float x, float y, float z, float r, float g, float b,
                                 bool castShadows, int number);
QelLight* QelCreatePointLight(float x, float y, float z, float r, float g, float b,
                              bool castShadows, int number, const QelBoundingBox9* box);
QelLight* QelCreateSpotLight(float x, float y, float z, float r, float g, float b, bool castShadows,
                             int number, const QelBoundingBox9* box);
QelLight* QelCreateImageBasedLight(uint32_t upAxis, float r, float g, float b, bool castShadows,
                                   int number);

// Null keeps the present value. The transform follows.
void QelLightSetPositionAndTarget(QelLight* light, const QelVector3* position,
                                  const QelVector3* target);

// Makes the transform follow from the position and the target. New and image-based lights have the
// identity.
void QelLightUpdateTransform(QelLight* light);

void QelLightClearAttenuation(QelLight* light);

// A copy whose position and target follow from the transform. An image-based light keeps its
// target, and its position becomes the three angles of its rotation, in degrees.
QelLight QelLightCopyWithWorldPosition(const QelLight& light);

struct QelLightPlace {
    float4 position, target;
};
QelLightPlace QelLightGetWorldPositionAndTarget(const QelLight& light);

// Where a shadow ray towards the reference point starts: at the light, or, for an infinite light,
// far outside the box.
float4 QelLightShadowRayOrigin(const QelLight& light, const QelBoundingBox9& box,
                               const float4& reference);
