#include "zyn/lighting/Integrator2D.h"

#include <algorithm>
#include <cmath>

#include "zyn/lighting/Light.h"
#include "zyn/ray/Ray.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {

void Integrator2D::setSamples(int32_t samples) {
    constexpr int32_t kMost = 1024; // with more, no render would end
    samples = std::clamp(samples, 1, kMost);
    mnRows = static_cast<int32_t>(std::sqrt(static_cast<float>(samples)) + 1e-5f);
    mnColumns = samples / mnRows;
}

template <class AddSample>
void Integrator2D::forEachCell(uint32_t series, RenderContext& context, AddSample addSample) const {
    const uint32_t halfU = series & 1;
    const uint32_t halfV = series >> 1 & 1;
    const auto jitter = [&](uint32_t cell, uint32_t half, int32_t cells) {
        return (context.nextRandom() + static_cast<float>(2 * cell + half)) * 0.5f / cells;
    };
    for (int32_t i = 0; i < mnColumns; ++i) {
        for (int32_t j = 0; j < mnRows; ++j) {
            const float u = jitter(i, halfU, mnColumns);
            const float v = jitter(j, halfV, mnRows);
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
    *sum += total * (1.0f / getSamples());
}

void Integrator2D::integrateUnorientedSamples(const Light& light, const ShadingPoint& point,
                                              const MaterialBRDF& brdf, bool shadows,
                                              float4* sum) const {
    const Ray& ray = point.mRay;
    float4 total(0.0f);
    forEachCell(ray.mnPass + ray.mnPacket + ray.mnLane, point.mContext, [&](float u, float v) {
        light.addUnorientedSampleContribution(u, v, point, brdf, shadows, &total);
    });
    *sum += total * (1.0f / getSamples());
}

} // namespace ZYN
