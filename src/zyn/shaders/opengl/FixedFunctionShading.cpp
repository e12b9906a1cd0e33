#include "zyn/shaders/opengl/FixedFunctionShading.h"

#include "zyn/lighting/LightCollection.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/lighting/ReflectRefract.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

void addLights(const PhongBRDF& brdf, const ShadingPoint& point, float4* sum) {
    if (!point.mHit.mpLightCollection) return;
    ShadowOrigin origin = {point.mPosition};
    const float opacity = sum->w;
    for (const Light* light : *point.mHit.mpLightCollection)
        light->addContribution(point, &origin, brdf, LightTerms(), sum);
    sum->w = opacity; // some lights add to it, but light doesn't make a surface more opaque
}

// The mirrored image, with its opacity as alpha.
float4 traceMirrorImage(const ShadingPoint& point) {
    Ray mirrored(point.mRay, point.mPosition, reflect(point.mView, point.mNormal));
    mirrored.incrementCounter(COUNT_REFLECTION);
    point.mContext.traceAndShade(&mirrored);
    return mirrored.mShaded.toRGBA();
}

} // namespace

ShadedColor ShadeFixedFunction(const PhongBRDF& brdf, const SurroundingLight& surrounding,
                               SIDES sides, const Ray& ray, const HitAttributes& hit,
                               RenderContext& context) {
    // The lights themselves look for light and shadows. To answer them with lit surfaces would
    // never end.
    if (ray.getKind() != RAY_SEES) return ShadedColor::fromRGBA({0, 0, 0, 1});

    const float4 view = ray.viewVector();
    const bool back = sides == TWO_SIDED && Dot4(view, hit.mGeometricNormal) < 0;
    const float side = back ? -1.0f : 1.0f;
    const ShadingPoint point = {
        hit.mPosition, hit.mNormal * side, hit.mGeometricNormal * side, view, ray, hit, context,
        back};

    float4 sum(0, 0, 0, 1);
    addLights(brdf, point, &sum);
    if (ray.mnDepth == 0 && surrounding.mbReflections)
        sum += surrounding.mReflectivity * traceMirrorImage(point);
    if (ray.mnDepth == 0 && surrounding.mbInterreflection) {
        const float4 gathered = context.gatherIrradiance(ray, 1, point.mPosition, point.mNormal);
        sum += brdf.mDiffuse * gathered * float4(1, 1, 1, 0);
    }
    return ShadedColor::fromRGBA(sum);
}

} // namespace ZYN
