#pragma once

#include <cstdint>

#include "zyn/lighting/ShadingPoint.h"

namespace ZYN {

class Light;
class MaterialBRDF;

// Integrates over a light with a jittered sample in each cell of a grid on the unit square.
// Sampling is const, so one object serves all render threads, which bring random numbers in their
// render contexts.
class Integrator2D {
public:
    // Adds the mean of the light's samples.
    void integrateSamples(const Light& light, const ShadingPoint& point, const MaterialBRDF& brdf,
                          const LightTerms& terms, float4* sum) const;
    void integrateUnorientedSamples(const Light& light, const ShadingPoint& point,
                                    const MaterialBRDF& brdf, bool shadows, float4* sum) const;

    // Counts are limited to 1 to 1024, and rounded down to rows times columns. Between renders
    // only.
    void setSamples(int32_t samples);

    int32_t getSamples() const { return mnColumns * mnRows; }

private:
    // Calls addSample(u, v) once in each cell. Cells have four quarters, and `series` selects one:
    // four successive series cover the whole cell.
    template <class AddSample>
    void forEachCell(uint32_t series, RenderContext& context, AddSample addSample) const;

    int32_t mnColumns = 1;
    int32_t mnRows = 1;
};

} // namespace ZYN
