// Creates and places lights. What the library doesn't call is for clients.
#pragma once

#include "math/float4.h"
#include "records/QelBoundingBox9.h"
#include "records/QelLight.h"

// A light of the type "new" with the defaults. Every function here that creates a light returns
// null without memory, and adds nothing to a list then.
QelLight* QelCreateLight();

// Appends a light to the list, numbered among those of its type. `castShadows` sets the field of
// that name, which marks a light that moves with the camera.
QelLight* QelAddInfiniteLight(QelLight** lights, const QelVector3& direction,
                              const QelVector3& color, bool castShadows, float intensity,
                              float softness);
QelLight* QelAddPointLight(QelLight** lights, const QelVector3& position, const QelVector3& color,
                           bool castShadows);
QelLight* QelAddSpotLight(QelLight** lights, const QelVector3& position, const QelVector3& color,
                          bool castShadows);

// The same without a list. With a flat box, a point light is placed over it; with any box, a spot
// light is aimed at it. `box` may be null.
QelLight* QelCreateInfiniteLight(const QelVector3& direction, const QelVector3& color,
                                 bool castShadows, int number);
QelLight* QelCreatePointLight(const QelVector3& position, const QelVector3& color, bool castShadows,
                              int number, const QelBoundingBox9* box);
QelLight* QelCreateSpotLight(const QelVector3& position, const QelVector3& color, bool castShadows,
                             int number, const QelBoundingBox9* box);
QelLight* QelCreateImageBasedLight(uint32_t upAxis, const QelVector3& color, bool castShadows,
                                   int number);

// Null keeps the present value. Updates the transform.
void QelLightSetPositionAndTarget(QelLight* light, const QelVector3* position,
                                  const QelVector3* target);

// Computes the transform from position and target. New and image-based lights have the identity.
void QelLightUpdateTransform(QelLight* light);

void QelLightClearAttenuation(QelLight* light);

// A copy whose colour and intensity are safe to compute with, whatever the host has written: NaN
// becomes 0, and infinity a very bright value.
QelLight QelLightCopyWithFiniteColor(const QelLight& light);

// The same with position and target computed from the transform.
QelLight QelLightCopyWithWorldPosition(const QelLight& light);

// What the image of a sky light is multiplied with where it is seen itself. It has the tint of the
// light, and the brightness of the image.
QelVector3 QelLightGetImageTint(const QelLight& light);

// Moves a light to where its node is. Nothing else of it changes.
void QelLightMoveTo(QelLight* light, const QelMatrix& transform);

// Where the transform puts it. An image-based light keeps its target, and its position are the
// three angles of its rotation in degrees.
struct QelLightPlace {
    float4 position, target;
};
QelLightPlace QelLightGetWorldPositionAndTarget(const QelLight& light);

// The start of a shadow ray towards the reference point: the light or, for an infinite light, a
// point far outside the box.
float4 QelLightShadowRayOrigin(const QelLight& light, const QelBoundingBox9& box,
                               const float4& reference);
