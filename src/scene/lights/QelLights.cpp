#include "scene/lights/QelLights.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "math/QelSSEVector.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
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

QelLight* MakeLight(QelLightType type, int number, const QelVector3& color, bool castShadows,
                    const QelVector3& position, const QelVector3& target) {
    QelLight* light = QelCreateLight();
    if (!light) return nullptr;
    snprintf(light->name, sizeof(light->name), NameFormat(type), number);
    light->type = type;
    light->color = color;
    light->castShadows = castShadows;
    QelLightSetPositionAndTarget(light, &position, &target);
    return light;
}

// Appends a light, numbered among those of its type.
QelLight* AddLight(QelLight** lights, QelLightType type, const QelVector3& color, bool castShadows,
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
    QelLightUpdateTransform(light);
    return light;
}

QelLight* QelAddInfiniteLight(QelLight** lights, const QelVector3& direction,
                              const QelVector3& color, bool castShadows, float intensity,
                              float softness) {
    QelLight* light = AddLight(lights, kQelLightInfinite, color, castShadows, {}, direction);
    if (!light) return nullptr;
    light->intensity = intensity;
    light->softness = softness;
    return light;
}

QelLight* QelAddPointLight(QelLight** lights, const QelVector3& position, const QelVector3& color,
                           bool castShadows) {
    return AddLight(lights, kQelLightPoint, color, castShadows, position, {});
}

QelLight* QelAddSpotLight(QelLight** lights, const QelVector3& position, const QelVector3& color,
                          bool castShadows) {
    return AddLight(lights, kQelLightSpot, color, castShadows, position, {});
}

QelLight* QelCreateInfiniteLight(const QelVector3& direction, const QelVector3& color,
                                 bool castShadows, int number) {
    return MakeLight(kQelLightInfinite, number, color, castShadows, {}, direction);
}

QelLight* QelCreatePointLight(const QelVector3& position, const QelVector3& color, bool castShadows,
                              int number, const QelBoundingBox9* box) {
    const auto overBox = box ? QelPointLightPositionForFlatBox(*box) : std::nullopt;
    return MakeLight(kQelLightPoint, number, color, castShadows, overBox.value_or(position), {});
}

QelLight* QelCreateSpotLight(const QelVector3& position, const QelVector3& color, bool castShadows,
                             int number, const QelBoundingBox9* box) {
    QelLight* light = MakeLight(kQelLightSpot, number, color, castShadows, position, {});
    if (!light) return nullptr;
    light->spotExponent = 3.0f;
    QelSpotLightFitToBox(light, box);
    return light;
}

QelLight* QelCreateImageBasedLight(uint32_t upAxis, const QelVector3& color, bool castShadows,
                                   int number) {
    QelLight* light = MakeLight(kQelLightImageBased, number, color, castShadows, {}, {1, 1, 1});
    if (!light) return nullptr;
    light->transform = SceneUp(upAxis);
    return light;
}

void QelLightSetPositionAndTarget(QelLight* light, const QelVector3* position,
                                  const QelVector3* target) {
    if (position) light->position = *position;
    if (target) light->target = *target;
    QelLightUpdateTransform(light);
}

void QelLightUpdateTransform(QelLight* light) {
    light->transform = kQelIdentity;
    if (light->type == kQelLightSpot || light->type == kQelLightInfinite) {
        const QelVector3 z = FastNormalized(light->position - light->target);
        const auto [x, y] = PerpendicularBasis(z);
        light->transform = FromAxes(-x, y, z, light->position);
    } else if (light->type == kQelLightPoint) {
        light->transform = Translation(light->position);
    }
}

QelVector3 QelLightGetImageTint(const QelLight& light) {
    const QelVector3& color = light.color;
    const float largest = std::max({color.x, color.y, color.z});
    return largest > 0 ? color * (1 / largest) : QelVector3{1, 1, 1};
}

void QelLightClearAttenuation(QelLight* light) {
    if (!light) return;
    light->attenuationOn = 0;
    memset(light->hostAttenuation, 0, sizeof(light->hostAttenuation));
    light->attenuationOuter = light->attenuationInner = 0;
}

QelLight QelLightCopyWithFiniteColor(const QelLight& light) {
    constexpr float kBrightest = 1e4f; // of each, so that their product stays finite
    QelLight finite = light;
    for (float* value : {&finite.intensity, &finite.color.x, &finite.color.y, &finite.color.z})
        *value = std::isnan(*value) ? 0 : std::clamp(*value, -kBrightest, kBrightest);
    return finite;
}

QelLightPlace QelLightGetWorldPositionAndTarget(const QelLight& light) {
    if (light.type == kQelLightImageBased) {
        const QelPositionRecord placement = ToPosition(light.transform);
        return {float4(placement.xAngle, placement.yAngle, placement.zAngle, 1),
                ToPoint(light.target)};
    }
    const float reach = light.type == kQelLightSpot ? -10.0f : -1.0f;
    return {ToPoint(TranslationOf(light.transform)),
            ToPoint(TransformPoint(light.transform, QelVector3{0, 0, reach}))};
}

void QelLightMoveTo(QelLight* light, const QelMatrix& transform) {
    light->transform = transform;
    const auto [position, target] = QelLightGetWorldPositionAndTarget(*light);
    light->position = ToVector3(position);
    light->target = ToVector3(target);
}

QelLight QelLightCopyWithWorldPosition(const QelLight& light) {
    QelLight placed = QelLightCopyWithFiniteColor(light);
    QelLightMoveTo(&placed, light.transform);
    return placed;
}

float4 QelLightShadowRayOrigin(const QelLight& light, const QelBoundingBox9& box,
                               const float4& reference) {
    // Far enough outside to have the whole box between the origin and the reference point.
    constexpr float kDiagonals = 20.0f;
    const auto [position, target] = QelLightGetWorldPositionAndTarget(light);
    if (light.type != kQelLightInfinite) return position;
    const float distance = kDiagonals * Length(Extent(box));
    return reference - distance * Normalized(target - position);
}
