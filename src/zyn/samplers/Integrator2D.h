#pragma once

#include <cstdint>

#include "zyn/samplers/StrataCount.h"
#include "zyn/shaders/ShadingPoint.h"

namespace ZYN {

class Light;
class MaterialBRDF;

// Integrates over a light with one jittered sample in each cell of a grid on the unit square.
// Sampling only reads it: one object serves all render threads, whose random numbers come from
// their own render contexts.
class Integrator2D {
public:
    Integrator2D() { setSamples(1); }
    virtual ~Integrator2D() = default;

    // Adds the mean of the light's samples.
    virtual void integrateSamples(const Light& light, const ShadingPoint& point,
                                  const MaterialBRDF& brdf, const LightTerms& terms,
                                  float4* sum) const;
    virtual void integrateUnorientedSamples(const Light& light, const ShadingPoint& point,
                                            const MaterialBRDF& brdf, bool shadows,
                                            float4* sum) const;

    // Counts are limited to 1 to 1024, and reduced to rows times columns. Between renders only.
    virtual void setSamples(int32_t samples);

    int32_t getSamples() const { return static_cast<int32_t>(mSamples.value()); }

protected:
    StrataCount mSamples; // columns times rows
    StrataCount mUStrata;
    StrataCount mVStrata;

private:
    // Calls addSample(u, v) once in each cell. Each cell is halved both ways, and `series` says
    // which of the quarters is sampled: four successive ones cover all of it.
    template <class AddSample>
    void forEachCell(uint32_t series, RenderContext& context, AddSample addSample) const;
};

} // namespace ZYN
