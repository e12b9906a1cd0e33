#include "zyn/samplers/ProgressiveIntegrator2D.h"

#include <algorithm>

#include "zyn/lights/Light.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/RayPacket4.h"
#include "zyn/renderers/RenderContext.h"

namespace ZYN {

// One table for each of 16 x 16 neighbouring tiles of pixels.
static constexpr int32_t kTables = 256;

void ProgressiveIntegrator2D::setSamples(int32_t samples) {
    Integrator2D::setSamples(std::min(samples, Scrambler::kMaxSize));
    mScrambler.init(getSamples(), kTables);
}

void ProgressiveIntegrator2D::integrateSamples(const Light& light, const ShadingPoint& point,
                                               const MaterialBRDF& brdf, const LightTerms& terms,
                                               float4* sum) const {
    const float2 uv = sample2DForRay(point.mRay, point.mContext);
    light.addSampleContribution(uv.x, uv.y, point, brdf, terms, sum);
}

// Different bounces of a path read different tables: their samples would be correlated otherwise.
float ProgressiveIntegrator2D::sample1DForRay(const Ray& ray, RenderContext& context) const {
    const uint32_t series = ray.getCounter(COUNT_TRANSMISSION) + ray.getCounter(COUNT_DIFFUSE);
    return sample1D(ray.mnPixelX, ray.mnPixelY, ray.mnLane, series * mSamples.value() + ray.mnPass,
                    context);
}

float2 ProgressiveIntegrator2D::sample2DForRay(const Ray& ray, RenderContext& context) const {
    const uint32_t series = 11 * ray.getCounter(COUNT_TRANSMISSION) +
                            17 * ray.getCounter(COUNT_REFLECTION) +
                            5 * ray.getCounter(COUNT_DIFFUSE);
    return sample2D(ray.mnPixelX, ray.mnPixelY, ray.mnLane, series * mSamples.value() + ray.mnPass,
                    context);
}

float2 ProgressiveIntegrator2D::sample2DForPacket(const RayPacket4& packet, uint32_t lane,
                                                  RenderContext& context) const {
    return sample2D(packet.mnBlockX, packet.mnBlockY, lane, packet.mnPass, context);
}

float ProgressiveIntegrator2D::sample1D(uint32_t x, uint32_t y, uint32_t lane, uint32_t index,
                                        RenderContext& context) const {
    const float jitter = context.nextRandom();
    if (mSamples.value() == 1) return jitter;
    const uint32_t cell = scrambledIndex(x, y, lane, index);
    return (static_cast<float>(cell) + jitter) * mSamples.inverse();
}

float2 ProgressiveIntegrator2D::sample2D(uint32_t x, uint32_t y, uint32_t lane, uint32_t index,
                                         RenderContext& context) const {
    const float2 jitter = {context.mfRandomU, context.mfRandomV};
    if (mSamples.value() == 1) return jitter;
    const uint32_t cell = scrambledIndex(x, y, lane, index);
    const auto column = static_cast<float>(mUStrata.remainder(cell));
    const auto row = static_cast<float>(mUStrata.quotient(cell));
    return {(column + jitter.x) * mUStrata.inverse(), (row + jitter.y) * mVStrata.inverse()};
}

// The pixels of a tile as large as the grid visit the cells in orders that complement each other;
// the neighbouring tiles, and later rounds through the cells, use other tables.
uint32_t ProgressiveIntegrator2D::scrambledIndex(uint32_t x, uint32_t y, uint32_t lane,
                                                 uint32_t index) const {
    const uint32_t pixelX = 2 * x + (lane & 1);
    const uint32_t pixelY = 2 * y + (lane >> 1 & 1);
    const uint32_t inTile =
        mVStrata.remainder(pixelY) * mUStrata.value() + mUStrata.remainder(pixelX);
    const uint32_t tile = (mVStrata.quotient(pixelY) & 15) * 16 + (mUStrata.quotient(pixelX) & 15);
    return mScrambler.lookup(inTile, index, tile + mSamples.quotient(index));
}

} // namespace ZYN
