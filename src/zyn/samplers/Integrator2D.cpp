#include "zyn/samplers/Integrator2D.h"

#include <algorithm>
#include <cmath>

#include "zyn/lights/Light.h"
#include "zyn/ray/Ray.h"
#include "zyn/renderers/RenderContext.h"

namespace ZYN {

void Integrator2D::setSamples(int32_t samples) {
    constexpr int32_t kMost = 1024; // with more, no render would end
    samples = std::clamp(samples, 1, kMost);
    const auto rows = static_cast<int32_t>(std::sqrt(static_cast<float>(samples)) + 1e-5f);
    mUStrata = StrataCount(samples / rows);
    mVStrata = StrataCount(rows);
    mSamples = StrataCount(samples / rows * rows);
}

template <class AddSample>
void Integrator2D::forEachCell(uint32_t series, RenderContext& context, AddSample addSample) const {
    const uint32_t halfU = series & 1;
    const uint32_t halfV = series >> 1 & 1;
    const auto jitter = [&](uint32_t cell, uint32_t half, const StrataCount& strata) {
        return (context.nextRandom() + static_cast<float>(2 * cell + half)) * 0.5f *
               strata.inverse();
    };
    for (uint32_t i = 0; i < mUStrata.value(); ++i) {
        for (uint32_t j = 0; j < mVStrata.value(); ++j) {
            const float u = jitter(i, halfU, mUStrata);
            const float v = jitter(j, halfV, mVStrata);
            addSample(u, v);
        }
    }
}

void Integrator2D::integrateSamples(const Light& light, const ShadingPoint& point,
                                    const MaterialBRDF& brdf, const LightTerms& terms,
                                    float4* sum) const {
    float4 total(0.0f);
    forEachCell(point.mRay.mnPass + point.mRay.mnLane, point.mContext, [&](float u, float v) {
        light.addSampleContribution(u, v, point, brdf, terms, &total);
    });
    *sum += total * mSamples.inverse();
}

void Integrator2D::integrateUnorientedSamples(const Light& light, const ShadingPoint& point,
                                              const MaterialBRDF& brdf, bool shadows,
                                              float4* sum) const {
    const Ray& ray = point.mRay;
    float4 total(0.0f);
    forEachCell(ray.mnPass + ray.mnPacket + ray.mnLane, point.mContext, [&](float u, float v) {
        light.addUnorientedSampleContribution(u, v, point, brdf, shadows, &total);
    });
    *sum += total * mSamples.inverse();
}

} // namespace ZYN
