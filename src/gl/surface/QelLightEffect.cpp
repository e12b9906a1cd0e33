#include "gl/surface/QelLightEffect.h"

#include <algorithm>
#include <cmath>

#include "gl/surface/QelGLCachedLight.h"
#include "math/QelSSEVector.h"

namespace {

// As the programs have it: 0 up to the start, 1 from the end on.
float SmoothRise(float start, float end, float x) {
    if (x <= start) return 0;
    if (x >= end) return 1;
    const float t = (x - start) / (end - start);
    return t * t * (3 - 2 * t);
}

// The part of the light that gets as far as a point.
float ShareAt(const QelGLCachedLight& light, const float4& point) {
    if (light.light.type == kQelLightInfinite) return 1;
    const float4 way = point - light.position;
    const float distance = std::sqrt(Dot3(way, way));
    const float4& attenuation = light.attenuation;
    const float share =
        attenuation.x > 0 ? 1 - SmoothRise(attenuation.y, attenuation.z, distance) : 1;
    if (light.light.type != kQelLightSpot) return share;
    const float4 axis = light.target - light.position;
    const float cosine = Dot3(way, axis) / std::max(distance * std::sqrt(Dot3(axis, axis)), 1e-20f);
    return share * SmoothRise(light.cone.x, light.cone.y, cosine);
}

float4 NearestIn(const QelBoundingBox9& box, const float4& point) {
    return {std::clamp(point.x, box.xMin, std::max(box.xMin, box.xMax)),
            std::clamp(point.y, box.yMin, std::max(box.yMin, box.yMax)),
            std::clamp(point.z, box.zMin, std::max(box.zMin, box.zMax)), 1};
}

} // namespace

float QelGetLightEffect(const QelGLCachedLight& light, const QelBoundingBox9& lit) {
    constexpr float kMissed = 0.001f, kWithoutShadows = 0.9f;
    const float strength = std::max({light.color.x, light.color.y, light.color.z});
    if (!(strength > 0)) return 0; // also for NaN

    // Points all over the box, and the places that a small light would reach first.
    float sum = ShareAt(light, NearestIn(lit, light.position)) +
                ShareAt(light, NearestIn(lit, light.target));
    for (int i = 0; i < 27; i++) {
        const float x = 0.5f * float(i % 3), y = 0.5f * float(i / 3 % 3), z = 0.5f * float(i / 9);
        sum += ShareAt(light, {std::lerp(lit.xMin, lit.xMax, x), std::lerp(lit.yMin, lit.yMax, y),
                               std::lerp(lit.zMin, lit.zMax, z), 1});
    }
    const float effect = strength * (sum / 29 + kMissed);
    return QelLightCastsShadows(light.light) ? effect : kWithoutShadows * effect;
}
