#include "gl/surface/QelGLCachedLight.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "scene/lights/QelLights.h"

namespace {

constexpr float kShortestDirection = 1e-25f; // squared

// Half an angle of a cone.
float halfRadians(float degrees) { return QelDegToRad(degrees * 0.5f); }

float4 coneOf(const QelLight& light) {
    const float outer = halfRadians(light.falloff);
    // Without an inner angle, the edge is one degree wide.
    const float inner = light.hotspot >= 0 ? light.hotspot : std::max(light.falloff - 2, 0.0f);
    return {std::cos(outer), std::cos(halfRadians(inner)), 1 / std::tan(outer), outer};
}

float4 attenuationOf(const QelLight& light) {
    constexpr float kFar = 200000, kFarther = 300000;
    const float exponent = light.spotExponentOn ? light.spotExponent : 0;
    // Without an outer radius the light doesn't fade.
    if (!light.attenuationOn || !(light.attenuationOuter > 0)) return {0, kFar, kFarther, exponent};
    return {1, light.attenuationInner, light.attenuationOuter, exponent};
}

float4 directionTowards(const float4& position, const float4& target) {
    float4 direction = position - target;
    if (Dot3(direction, direction) < kShortestDirection) direction = {1, 1, 1, 0};
    direction.w = 0;
    return direction;
}

} // namespace

const QelGLLightShadowMap* QelFindShadowMap(std::span<const QelGLCachedLight> lights) {
    const auto found = std::ranges::find_if(lights, [](const QelGLCachedLight& light) {
        return light.shadowMap.atlas != kQelGLNoObject;
    });
    return found != lights.end() ? &found->shadowMap : nullptr;
}

bool QelLightCastsShadows(const QelLight& light) {
    return light.type != kQelLightImageBased && light.isOn && light.specularOn &&
           light.intensity > 0;
}

QelGLCachedLight QelCacheLight(const QelLight& asWritten) {
    const QelLight light = QelLightCopyWithFiniteColor(asWritten);
    constexpr float kNoCone = 1.5f;
    QelGLCachedLight cached;
    cached.light = light;
    cached.light.next = nullptr;
    if (light.specularOn) {
        const QelVector3& color = light.color;
        cached.color = float4(color.x, color.y, color.z, 0) * light.intensity;
        cached.color.w = 1;
    }
    cached.attenuation = {1, 0, 0, 0};
    cached.cone.x = kNoCone;
    if (light.type == kQelLightImageBased) return cached;

    auto [position, target] = QelLightGetWorldPositionAndTarget(light);
    if (light.type == kQelLightInfinite) {
        cached.position = directionTowards(position, target);
        return cached;
    }
    cached.position = position;
    cached.attenuation = attenuationOf(light);
    if (light.type != kQelLightSpot) return cached;

    const float4 way = target - position;
    if (!QEL_ASSERT(!(Dot3(way, way) < kShortestDirection),
                    "The spot light's target is its own position"))
        target.z += 10;
    cached.target = target;
    cached.cone = coneOf(light);
    return cached;
}
