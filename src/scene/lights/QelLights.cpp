#include "scene/lights/QelLights.h"

#include <cstdio>

#include "math/QelSSEVector.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/lights/QelLightPlacement.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"

namespace {

const char* NameFormat(QelLightType type) {
    switch (type) {
        case kQelLightSpot:
            return "Spot Light %d";
        case kQelLightPoint:
            return "Point Light %d";
        case kQelLightInfinite:
            return "Infinite Light %d";
        default:
            return "Image Based Light %d";
    }
}

struct LightColor {
    float r, g, b;
};

QelLight* MakeLight(QelLightType type, int number, const LightColor& color, bool castShadows,
                    const QelVector3& position, const QelVector3& target) {
    QelLight* light = QelCreateLight();
    if (!light) return nullptr;
    snprintf(light->name, sizeof(light->name), NameFormat(type), number);
    light->type = type;
    light->color = {color.r, color.g, color.b};
    light->castShadows = castShadows;
    QelLightSetPositionAndTarget(light, &position, &target);
    return light;
}

// Appends a light and numbers it among those of its type.
QelLight* AddLight(QelLight** lights, QelLightType type, const LightColor& color, bool castShadows,
                   const QelVector3& position, const QelVector3& target) {
    int number = 1;
    for (const QelLight* light = *lights; light; light = light->next)
        number += light->type == type;
    QelLight* light = MakeLight(type, number, color, castShadows, position, target);
    if (light) QelAppendRecord(lights, light);
    return light;
}

} // namespace

QelLight* QelCreateLight() {
    auto* light = QelTryAllocateZeroed<QelLight>();
    if (!light) return nullptr;
    light->type = kQelLightNew;
    light->color = {0.6f, 0.6f, 0.6f};
    light->hotspot = 31.5f;
    light->falloff = 45.0f;
    light->isOn = 1;
    light->intensity = 1.0f;
    light->specularOn = 1;
    QelLightUpdateTransform(*light, &light->transform);
    return light;
}

QelLight* QelAddInfiniteLight(QelLight** lights, float directionX, float directionY,
                              float directionZ, float r, float g, float b, bool castShadows,
                              float intensity, float softness) {
    QelLight* light = AddLight(lights, kQelLightInfinite, {r, g, b}, castShadows, {},
                               {directionX, directionY, directionZ});
    if (!light) return nullptr;
    light->intensity = intensity;
    light->softness = softness;
    return light;
}

QelLight* QelAddPointLight(QelLight** lights, float x, float y, float z, float r, float g, float b,
                           bool castShadows) {
    return AddLight(lights, kQelLightPoint, {r, g, b}, castShadows, {x, y, z}, {});
}

QelLight* QelAddSpotLight(QelLight** lights, float x, float y, float z, float r, float g, float b,
                          bool castShadows) {
    return AddLight(lights, kQelLightSpot, {r, g, b}, castShadows, {x, y, z}, {});
}

QelLight* QelCreateInfiniteLight(float x, float y, float z, float r, float g, float b,
                                 bool castShadows, int number) {
    return MakeLight(kQelLightInfinite, number, {r, g, b}, castShadows, {}, {x, y, z});
}

QelLight* QelCreatePointLight(float x, float y, float z, float r, float g, float b,
                              bool castShadows, int number, const QelBoundingBox9* box) {
    QelVector3 position = {x, y, z};
    if (box) QelPointLightPositionForFlatBox(&position, *box);
    return MakeLight(kQelLightPoint, number, {r, g, b}, castShadows, position, {});
}

QelLight* QelCreateSpotLight(float x, float y, float z, float r, float g, float b, bool castShadows,
                             int number, const QelBoundingBox9* box) {
    QelLight* light = MakeLight(kQelLightSpot, number, {r, g, b}, castShadows, {x, y, z}, {});
    if (!light) return nullptr;
    light->spotExponent = 3.0f;
    QelSpotLightFitToBox(light, box);
    return light;
}

QelLight* QelCreateImageBasedLight(uint32_t upAxis, float r, float g, float b, bool castShadows,
                                   int number) {
    QelLight* light = MakeLight(kQelLightImageBased, number, {r, g, b}, castShadows, {}, {1, 1, 1});
    if (!light) return nullptr;
    QelSSEMatrix sceneUp;
    QelSSEMatrixSceneUp(&sceneUp, upAxis);
    QelSSEMatrixToMatrix(&light->transform, sceneUp);
    return light;
}

void QelLightSetPositionAndTarget(QelLight* light, const QelVector3* position,
                                  const QelVector3* target) {
    if (position) light->position = *position;
    if (target) light->target = *target;
    QelLightUpdateTransform(*light, &light->transform);
}

void QelLightUpdateTransform(const QelLight& light, QelMatrix* out) {
    const QelVector3 position = light.position;
    *out = kQelIdentity;
    if (light.type == kQelLightSpot || light.type == kQelLightInfinite) {
        QelVector3 x, y, z;
        QelVectorSubtract(position, light.target, &z);
        QelVectorNormalize(&z);
        QelVectorPerpendicularBasis(z, &x, &y);
        QelVectorNegate(&x);
        QelMatrixFromAxes(out, x, y, z);
    } else if (light.type != kQelLightPoint) {
        return;
    }
    QelMatrixTranslate(out, position);
}

void QelLightClearAttenuation(QelLight* light) {
    if (!light) return;
    light->attenuationOn = 0;
    memset(light->hostAttenuation, 0, sizeof(light->hostAttenuation));
    light->attenuationOuter = light->attenuationInner = 0;
}

void QelLightCopyWithWorldPosition(QelLight* destination, const QelLight* source) {
    if (!destination || !source) return;
    *destination = *source;
    const QelMatrix& transform = source->transform;
    if (source->type == kQelLightImageBased) {
        QelPositionRecord placement;
        QelMatrixToPosition(transform, &placement);
        destination->position = {placement.xAngle, placement.yAngle, placement.zAngle};
        return;
    }
    const float reach = source->type == kQelLightSpot ? -10.0f : -1.0f;
    QelMatrixTransformPoint(transform, {0, 0, 0}, &destination->position);
    QelMatrixTransformPoint(transform, {0, 0, reach}, &destination->target);
}

void QelLightGetWorldPositionAndTarget(float4* position, float4* target, const QelLight& light) {
    QelLight placed;
    QelLightCopyWithWorldPosition(&placed, &light);
    *position = float4(placed.position.x, placed.position.y, placed.position.z, 1);
    *target = float4(placed.target.x, placed.target.y, placed.target.z, 1);
}

void QelLightShadowRayOrigin(float4* out, const QelLight& light, const QelBoundingBox9& box,
                             const float4* reference) {
    // Far enough outside to have the whole box between the origin and the reference point.
    constexpr float kDiagonals = 20.0f;

    float4 position, target;
    QelLightGetWorldPositionAndTarget(&position, &target, light);
    if (light.type != kQelLightInfinite) {
        *out = position;
    } else if (!reference) {
        *out = float4(0.0f);
    } else {
        const float distance = kDiagonals * QelVectorLength(QelBoundingBox9Extent(box));
        *out = *reference - distance * QelSSENormalizedOrZero(target - position);
    }
}

QelVector3* QelVec3Cross(const QelVector3& a, QelVector3* out, const QelVector3& b) {
    QelVectorCrossProduct(a, b, out);
    return out;
}
