/*
 * Weighs an environment image by luminance and solid angle, and converts between image positions
 * and directions. getValue takes a position in the sampled square's mapping and goes through a
 * direction if the image uses another; the solid angle follows the square. Set the sample mapping
 * before the texture region, whose weights depend on it.
 */
#include "zyn/samplers/environment/EnvTexture2DSampler.h"

#include <algorithm>

#include "zyn/math/HalfTurns.h"
#include "zyn/textures/TextureSampling.h"

namespace ZYN {
namespace {

constexpr float kInv2Pi = 0.15915494f;

float distanceFromCentre(float u, float v) {
    return std::sqrt((u - 0.5f) * (u - 0.5f) + (v - 0.5f) * (v - 0.5f));
}

} // namespace

float EnvTexture2DSampler::getValue(float u, float v) const {
    if (!mpTexture) return 0;
    const float4 color = mpTexture->fetchTexel(remapToTexture(u, v), 0, WRAP_U_CLAMP_V);
    return getSolidAngleFactor(u, v) * luminance(color);
}

float4 EnvTexture2DSampler::getColor(float u, float v) const {
    return mpTexture ? mpTexture->fetchTexel({u, v}, 0, WRAP_U_CLAMP_V) : float4(0.0f);
}

float EnvTexture2DSampler::getSolidAngleFactor(float u, float v) const {
    if (mnSampleMapping == MAPPING_LATLONG) return getLatLongFactor(u, v);
    if (mnSampleMapping == MAPPING_ANGULAR) return getAngularMapFactor(u, v);
    return 1;
}

// The rows at the poles keep a small weight, since a cell there isn't a point.
float EnvTexture2DSampler::getLatLongFactor(float /*u*/, float v) const {
    return std::max(std::cos((v - 0.5f) * kPi), 0.01f);
}

float EnvTexture2DSampler::getAngularMapFactor(float u, float v) const {
    // t is the angle from +z in half turns, and the sine over the angle is the solid angle for a
    // piece of the image's area. At t = 0.5 the factor is 2 / 1.571, about 1.27.
    const float t = std::min(2 * distanceFromCentre(u, v), 1.0f);
    // The limit at the centre, where the quotient would be 0 / 0.
    if (t <= 1e-6f) return 2;
    return 2 * std::sin(kPi * t) / (kPi * t);
}

float4 EnvTexture2DSampler::uvToDirection(float u, float v) const {
    if (mnSampleMapping == MAPPING_ANGULAR) return angularMapToDirection(u, v);
    if (mnSampleMapping != MAPPING_LATLONG) return {0, 0, 1, 0};
    // Around the y axis, and down from its upper end.
    const float around = 2 * u - 1;
    // In half turns, sin(0.5 - |a|) is the cosine of a. At v = 0.5, u = 0.5 gives +z, and u = 0.75
    // gives +x.
    const auto [aroundSine, aroundCosine, downSine, downCosine] =
        sineOfHalfTurns(_mm_setr_ps(around, 0.5f - std::fabs(around), v, 0.5f - v));
    return {aroundSine * downSine, downCosine, aroundCosine * downSine, 0};
}

float4 EnvTexture2DSampler::angularMapToDirection(float u, float v) const {
    const float fromCentre = std::min(distanceFromCentre(u, v), 0.5f);
    // Holds at the centre and for NaN.
    if (!(fromCentre > 0)) return {0, 0, 1, 0};
    // A distance of 0.25 is 90 degrees, and the rim at 0.5 is -z. The corners beyond the rim are
    // clamped to it.
    const float angle = 2 * kPi * fromCentre;
    const float sine = std::sin(angle) / fromCentre;
    return normalize({sine * (u - 0.5f), sine * (v - 0.5f), std::cos(angle), 0});
}

float2 EnvTexture2DSampler::directionToUV(const float4& direction) const {
    if (mnTextureMapping == MAPPING_LATLONG) return directionToTexCoord(direction);
    if (mnTextureMapping == MAPPING_ANGULAR) return directionToAngularMap(direction);
    return {0, 0};
}

float2 EnvTexture2DSampler::remapToTexture(float u, float v) const {
    if (mnTextureMapping == mnSampleMapping) return {u, v};
    return directionToUV(uvToDirection(u, v));
}

float2 EnvTexture2DSampler::directionToAngularMap(const float4& direction) {
    const float sine = std::sqrt(direction.x * direction.x + direction.y * direction.y);
    if (sine == 0) return {0.5f, 0.5f};
    // Rounding can leave z slightly above 1 near the centre.
    const float scale = std::acos(std::clamp(direction.z, -1.0f, 1.0f)) * kInv2Pi / sine;
    // Inverts angularMapToDirection: +x has the angle pi / 2, so scale is 0.25 and u is 0.75.
    return {0.5f + scale * direction.x, 0.5f + scale * direction.y};
}

} // namespace ZYN
