#pragma once

#include "zyn/lighting/ShadingPoint.h"
#include "zyn/ray/ShadedColor.h"

namespace ZYN {

class Light;

// How a surface point reflects light. Shaders create one for each hit, on the stack.
class MaterialBRDF {
public:
    virtual ~MaterialBRDF() = default;

    // The surface's colour without any light source.
    virtual float4 evaluateAmbient() const { return {0, 0, 0, 1}; }

    // A light's contribution through this BRDF, for one place (u, v) on the light.
    virtual float4 illuminate(const Light& light, float u, float v, const ShadingPoint& point,
                              const LightTerms& terms) const;

    // The reflected part of `color` arriving from the unit direction `toLight`.
    virtual float4Result evaluate(const float4& /*normal*/, const float4& /*view*/,
                                  const float4& /*toLight*/, const float4& /*color*/) const {
        return float4(0, 0, 0, 1);
    }

    // The same for light that arrives from all sides, without highlights.
    virtual float4 reflectDiffuse(const float4& /*light*/) const { return {0, 0, 0, 1}; }
};

} // namespace ZYN
