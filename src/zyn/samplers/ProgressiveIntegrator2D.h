#pragma once

#include "zyn/samplers/Integrator2D.h"
#include "zyn/samplers/Scrambler.h"

namespace ZYN {

struct Ray;
struct RayPacket4;
class RenderContext;

// Gives one sample for each call instead of all at once. The successive samples of a pixel visit
// every cell of the grid before any cell is visited again. Results can be exactly 1.
class ProgressiveIntegrator2D final : public Integrator2D {
public:
    void integrateSamples(const Light& light, const ShadingPoint& point, const MaterialBRDF& brdf,
                          const LightTerms& terms, float4* sum) const override;
    void setSamples(int32_t samples) override;

    virtual float sample1DForRay(const Ray& ray, RenderContext& context) const;
    virtual float sample1D(uint32_t x, uint32_t y, uint32_t lane, uint32_t index,
                           RenderContext& context) const;

    // The jitter is the context's current random pair: draw it before.
    virtual float2 sample2DForPacket(const RayPacket4& packet, uint32_t lane,
                                     RenderContext& context) const;
    virtual float2 sample2DForRay(const Ray& ray, RenderContext& context) const;
    virtual float2 sample2D(uint32_t x, uint32_t y, uint32_t lane, uint32_t index,
                            RenderContext& context) const;

    // The cell of a sample, 0 to getSamples() - 1.
    virtual uint32_t scrambledIndex(uint32_t x, uint32_t y, uint32_t lane, uint32_t index) const;

private:
    Scrambler mScrambler;
};

} // namespace ZYN
