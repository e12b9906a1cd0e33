// The sphere map as a light source: draws directions by the map's brightness, and computes their
// weights.
#include <algorithm>
#include <cmath>

#include "zyn/backgrounds/PreparedEnvironment.h"
#include "zyn/backgrounds/SphereMapBackground.h"
#include "zyn/samplers/UtilsSampling.h"

namespace ZYN {
namespace {

// The solid angle of the map's unit square at its horizon, 2 pi^2, divided by the pi in the unit of
// diffuse light.
constexpr float kSphere = 2 * kPi;

// Materials that sample both of their lobes at once get brighter; pictures rely on it.
constexpr float kSphereForMaterials = 3 * kPi;

// Directions that graze a surface or a highlight contribute nothing.
constexpr float kSmallestCosine = 1e-6f;

} // namespace

bool SphereMapBackground::supportsImportanceSampling() const {
    if (!mbImportanceSampling || isPicture()) return false;
    return mpPrepared ? mpPrepared->getSampler().hasTiles() : !mpEnvironmentMap;
}

DrawnDirection SphereMapBackground::towards(const TiledEnvTexture2DSampler::Sample& sample,
                                            float smallestDensity, float scale) const {
    const TiledEnvTexture2DSampler& sampler = mpPrepared->getSampler();
    const float u = sample.mTexCoord.x, v = sample.mTexCoord.y;
    const float4 direction = normalize(mInverseTransform * sampler.uvToDirection(u, v));
    if (!(sample.mfDensity > smallestDensity)) return {direction, 0};
    // Exact, unlike the factor in the density: a sun may be at a pole.
    return {direction, scale * std::sin(v * kPi) / sample.mfDensity};
}

DrawnDirection SphereMapBackground::sampleRadiance(float u, float v, const float4& normal) const {
    if (!mpPrepared) return {normal};
    const float4 mapNormal = mEnvironmentTransform * normal;
    DrawnDirection drawn =
        towards(mpPrepared->getSampler().sampleDiffuse(u, v, mapNormal), 1e-8f, kSphere);
    if (!(Dot4(normal, drawn.mDirection) >= 0)) drawn.mfWeight = 0;
    return drawn;
}

DrawnDirection SphereMapBackground::sampleDiffuse(float u, float v, const float4& normal) const {
    DrawnDirection drawn = sampleRadiance(u, v, normal);
    drawn.mfWeight *= std::max(Dot4(normal, drawn.mDirection), 0.0f);
    return drawn;
}

DrawnDirection SphereMapBackground::samplePhong(float u, float v, const float4& axis,
                                                float exponent) const {
    if (!mpPrepared) return {axis};
    const float4 mapAxis = mEnvironmentTransform * axis;
    DrawnDirection drawn =
        towards(mpPrepared->getSampler().sampleGlossy(u, v, mapAxis, exponent), 1e-20f, kSphere);
    const float highlight = Dot4(axis, drawn.mDirection);
    drawn.mfWeight *= highlight > kSmallestCosine ? PhongLobe(highlight, exponent) : 0;
    return drawn;
}

DrawnDirection SphereMapBackground::sampleMaterial(float u, float v, const float4& normal,
                                                   const float4& axis, float exponent,
                                                   float diffuse, float specular) const {
    if (!mpPrepared) return {normal};
    const float4 mapNormal = mEnvironmentTransform * normal;
    const float4 mapAxis = mEnvironmentTransform * axis;
    DrawnDirection drawn = towards(mpPrepared->getSampler().sampleCombined(
                                       u, v, mapNormal, mapAxis, exponent, diffuse, specular),
                                   1e-20f, kSphereForMaterials);
    const float cosine = Dot4(normal, drawn.mDirection);
    const float highlight = Dot4(axis, drawn.mDirection);
    float reflected = cosine * diffuse;
    if (highlight >= kSmallestCosine) {
        const float lobe = PhongLobe(highlight, exponent);
        if (lobe > 1e-6f) reflected += lobe * specular;
    }
    drawn.mfWeight *= cosine >= kSmallestCosine ? std::max(reflected, 0.0f) : 0;
    return drawn;
}

} // namespace ZYN
