#pragma once

#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/ray/Shader.h"

namespace ZYN {

class LightCollection;
class MaterialBRDF;
struct LightTerms;
struct ShadingPoint;
struct ShadowOrigin;

// Base of the shaders that trace further rays. By itself it is transparent.
class BaseRayTracingShader : public Shader {
    ZYN_ASSET_TYPE(BaseRayTracingShader, Shader)

public:
    ShadedColor shade(const Ray&, const HitAttributes&, RenderContext&) const override {
        return {};
    }
    uint32_t getRequiredAttributes() const override {
        return VERTEX_NORMAL | VERTEX_TANGENT | VERTEX_TEXCOORD0;
    }

    // The nearest analytic primitive in front of the surface, which it hides, or else the surface.
    // The ray's far end moves to the primitive.
    ShadedColor shadePrintPreviewPrimitives(const ShadedColor& surface, Ray& ray,
                                            const HitAttributes& hit, RenderContext& context) const;

protected:
    // Adds the contributions of a collection's lights, each with its own random numbers. The
    // collection may be null.
    static void addLights(const LightCollection* lights, const ShadingPoint& point,
                          ShadowOrigin* origin, const MaterialBRDF& brdf, const LightTerms& terms,
                          bool meshLights, float4* sum);
};

} // namespace ZYN
