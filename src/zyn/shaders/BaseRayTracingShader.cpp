#include "zyn/shaders/BaseRayTracingShader.h"

#include "zyn/lighting/LightCollection.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/primitives/PrimitiveSet.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {

ShadedColor BaseRayTracingShader::shadePrintPreviewPrimitives(const ShadedColor& surface, Ray& ray,
                                                              const HitAttributes& hit,
                                                              RenderContext& context) const {
    if (!context.mpPrimitives || context.mpPrimitives->isEmpty()) return surface;
    const Primitive* nearer = context.mpPrimitives->traceClosest(&ray);
    if (!nearer) return surface;

    HitAttributes shape;
    shape.mColor0 = {1, 1, 1, 1}; // for the shapes that have no colour of their own
    const float4 position = ray.hitPoint();
    nearer->fillHitRecord(position, &shape);

    PhongBRDF brdf;
    brdf.mDiffuse = {shape.mColor0.x, shape.mColor0.y, shape.mColor0.z, 1};
    brdf.mSpecular = {0.5f, 0.5f, 0.5f, 1};
    brdf.mfShininess = 60;

    // Uses the ray's own direction as the view, so highlights appear opposite the light.
    const ShadingPoint point = {position, shape.mNormal, shape.mNormal, ray.mDirection,
                                ray,      shape,         context};
    ShadowOrigin origin = {position, true};
    float4 sum(0.0f);
    addLights(hit.mpLightCollection, point, &origin, brdf, LightTerms(), false, &sum);
    return {{sum.x, sum.y, sum.z, 0}, {1, 1, 1, 0}, surface.mbDispersive};
}

void BaseRayTracingShader::addLights(const LightCollection* lights, const ShadingPoint& point,
                                     ShadowOrigin* origin, const MaterialBRDF& brdf,
                                     const LightTerms& terms, bool meshLights, float4* sum) {
    if (!lights) return;
    for (const Light* light : *lights) {
        if (!meshLights && light->getLightKind() == LIGHT_MESH) continue;
        light->addContribution(point, origin, brdf, terms, sum);
    }
}

} // namespace ZYN
