// The sphere map as a light source: directions drawn from the map's brightness, and their weights.
#include <algorithm>
#include <cmath>

#include "zyn/backgrounds/PreparedEnvironment.h"
#include "zyn/backgrounds/SphereMapBackground.h"
#include "zyn/samplers/UtilsSampling.h"

namespace ZYN {
namespace {

// The solid angle of the map's unit square at its horizon, 2 pi^2, divided by the pi that diffuse
// light is counted in.
constexpr float kSphere = 2 * kPi;

// Materials that sample both of their lobes at once come out brighter; pictures rely on it.
constexpr float kSphereForMaterials = 3 * kPi;

// Directions that graze a surface or leave a highlight bring nothing.
constexpr float kSmallestCosine = 1e-6f;

} // namespace

bool SphereMapBackground::supportsImportanceSampling() const {
    if (!mbImportanceSampling) return false;
    return mpPrepared ? mpPrepared->getSampler().hasTiles() : !mpEnvironmentMap;
}

SphereMapBackground::DrawnDirection SphereMapBackground::towards(
    const TiledEnvTexture2DSampler::Sample& sample, float smallestDensity, float scale) const {
    const TiledEnvTexture2DSampler& sampler = mpPrepared->getSampler();
    const float u = sample.mTexCoord.x, v = sample.mTexCoord.y;
    const float4 direction = normalize(transform(sampler.uvToDirection(u, v), mInverseTransform));
    if (!(sample.mfDensity > smallestDensity)) return {direction, 0};
    // Exact, unlike the factor that the density was made with: a sun may stand at a pole.
    return {direction, scale * std::sin(v * kPi) / sample.mfDensity};
}

void SphereMapBackground::importanceSample(float u, float v, const float4& normal,
                                           float4* direction, float* weight) const {
    *direction = normal;
    *weight = 0;
    if (!mpPrepared) return;
    const float4 mapNormal = transform(normal, mEnvironmentTransform);
    const DrawnDirection drawn =
        towards(mpPrepared->getSampler().sampleDiffuse(u, v, mapNormal), 1e-8f, kSphere);
    *direction = drawn.mDirection;
    if (Dot4(normal, drawn.mDirection) >= 0) *weight = drawn.mfWeight;
}

void SphereMapBackground::importanceSamplePhong(float u, float v, const float4& axis,
                                                float exponent, float4* direction,
                                                float* weight) const {
    *direction = axis;
    *weight = 0;
    if (!mpPrepared) return;
    const float4 mapAxis = transform(axis, mEnvironmentTransform);
    const DrawnDirection drawn =
        towards(mpPrepared->getSampler().sampleGlossy(u, v, mapAxis, exponent), 1e-20f, kSphere);
    *direction = drawn.mDirection;
    if (Dot4(axis, drawn.mDirection) > kSmallestCosine) *weight = drawn.mfWeight;
}

void SphereMapBackground::importanceSampleMaterial(float u, float v, const float4& normal,
                                                   const float4& axis, float exponent,
                                                   float diffuse, float specular, float4* direction,
                                                   float* weight) const {
    *direction = normal;
    *weight = 0;
    if (!mpPrepared) return;
    const float4 mapNormal = transform(normal, mEnvironmentTransform);
    const float4 mapAxis = transform(axis, mEnvironmentTransform);
    const DrawnDirection drawn = towards(mpPrepared->getSampler().sampleCombined(
                                             u, v, mapNormal, mapAxis, exponent, diffuse, specular),
                                         1e-20f, kSphereForMaterials);
    *direction = drawn.mDirection;
    if (Dot4(normal, drawn.mDirection) >= kSmallestCosine) *weight = drawn.mfWeight;
}

bool SphereMapBackground::sampleDiffuse(float u, float v, const float4& normal, float4* direction,
                                        float* weight) const {
    importanceSample(u, v, normal, direction, weight);
    *weight *= std::max(Dot4(normal, *direction), 0.0f);
    return *weight > 0;
}

void SphereMapBackground::sampleRadiance(float u, float v, const float4& normal, float4* direction,
                                         float* weight) const {
    importanceSample(u, v, normal, direction, weight);
}

bool SphereMapBackground::samplePhong(float u, float v, const float4& axis, float exponent,
                                      float4* direction, float* weight) const {
    importanceSamplePhong(u, v, axis, exponent, direction, weight);
    if (!(*weight > 0)) return false;
    *weight *= PhongLobe(Dot4(axis, *direction), exponent);
    return true;
}

bool SphereMapBackground::sampleMaterial(float u, float v, const float4& normal, const float4& axis,
                                         float exponent, float diffuse, float specular,
                                         float4* direction, float* weight) const {
    importanceSampleMaterial(u, v, normal, axis, exponent, diffuse, specular, direction, weight);
    if (!(*weight > 0)) return false;

    float reflected = Dot4(normal, *direction) * diffuse;
    const float highlight = Dot4(axis, *direction);
    if (highlight >= kSmallestCosine) {
        const float lobe = PhongLobe(highlight, exponent);
        if (lobe > 1e-6f) reflected += lobe * specular;
    }
    *weight *= std::max(reflected, 0.0f);
    return reflected > 0;
}

} // namespace ZYN
