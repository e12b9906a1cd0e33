// The light that reaches a point from other surfaces, estimated with rays that look around from
// there.
#include <cmath>

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/math/OrthonormalFrame.h"
#include "zyn/samplers/UtilsSampling.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

// One ray stands for a wide cone, so that what it hits may be looked up coarsely.
constexpr float kGatherSpread = 0.14f;
constexpr float kStratifiedSpread = 0.7f; // shared among the strata

Ray gatherRay(const Ray& parent, const float4& origin, const float4& direction, float spread) {
    Ray ray(parent, origin, direction);
    ray.setCounter(COUNT_DIFFUSE, parent.getCounter(COUNT_DIFFUSE) + 1);
    ray.mfFootprintSpread = spread;
    return ray;
}

// What the ray sees. A ray that escapes from the scene sees the background only when the occlusion
// test is skipped.
float4 look(RenderContext* context, Ray ray, bool skipOcclusionTest) {
    context->traceAndShade(&ray, skipOcclusionTest ? Sky(context->mpBackground[2]) : kNoSky);
    return ray.mShaded.mColor;
}

} // namespace

float4Result RenderContext::gatherDiffuseInterreflection(const Ray& ray, const float4& point,
                                                         const float4& normal, bool fast,
                                                         bool skipOcclusionTest) {
    if (fast)
        return mpBackground[2] ? mpBackground[2]->getDiffuseColor(normal).mColor : float4(0.0f);

    const float2 sample = mpIntegrator[0]->sample2DForRay(ray);
    const float4 direction = PointOnHemisphereCosineWeighted(sample.x, sample.y, normal);
    const float4 origin = point + direction * static_cast<float>(mdEpsilon2);
    return look(this, gatherRay(ray, origin, direction, kGatherSpread), skipOcclusionTest);
}

float4Result RenderContext::gatherPhongReflection(const Ray& ray, const float4& origin,
                                                  const float4& normal, const float4& mirror,
                                                  float exponent, bool skipOcclusionTest) {
    const float2 sample = mpIntegrator[1]->sample2DForRay(ray);
    const float4 direction =
        PointOnHemispherePhongWeighted(sample.x, sample.y, normalize(mirror), exponent, normal);
    return look(this, gatherRay(ray, origin, direction, kGatherSpread), skipOcclusionTest);
}

float4 RenderContext::gatherIrradiance(const Ray& ray, uint32_t strata, const float4& point,
                                       const float4& normal) {
    const int32_t polarStrata = static_cast<int32_t>(strata * kPi + 0.5f);
    return gatherIrradianceStratified(ray, static_cast<int32_t>(strata), polarStrata, point,
                                      normal);
}

float4 RenderContext::gatherIrradianceStratified(const Ray& ray, int32_t azimuthStrata,
                                                 int32_t polarStrata, const float4& point,
                                                 const float4& normal) {
    const int32_t count = azimuthStrata * polarStrata;
    if (count <= 0) return float4(0.0f);

    OrthonormalFrame frame;
    frame.setFromNormal(normal);
    float4 sum(0.0f);
    for (int32_t i = 0; i < azimuthStrata; ++i) {
        const float phi = (nextRandom() + i) * 2 * kPi / azimuthStrata;
        const float4 horizontal = frame.mX * std::cos(phi) + frame.mY * std::sin(phi);
        for (int32_t j = 0; j < polarStrata; ++j) {
            const float sineSquared = std::fmin((nextRandom() + j) / polarStrata, 1.0f);
            const float4 direction =
                horizontal * std::sqrt(sineSquared) + frame.mZ * std::sqrt(1 - sineSquared);
            Ray child = gatherRay(ray, point, direction, kStratifiedSpread / polarStrata);
            child.mfWeight = ray.mfWeight / count;
            if (traceAndShade(&child, kNoSky)) sum += child.mShaded.mColor;
        }
    }
    return sum * (1.0f / count);
}

} // namespace ZYN
