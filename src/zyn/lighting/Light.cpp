#include "zyn/lighting/Light.h"

#include <algorithm>
#include <utility>

#include "zyn/core/Random.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/lighting/ReflectRefract.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/samplers/UtilsSampling.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

// The start of shadow rays on a surface whose flat faces approximate a smooth one.
float4 liftedOrigin(const ShadingPoint& point) {
    return point.mPosition + point.mNormal * point.mHit.getSmoothSurfaceOffset(point.mbBackfacing);
}

} // namespace

ShadingPoint Light::offSurface(const ShadingPoint& point) {
    constexpr float kFarthest = 0.001f;      // in scene units
    constexpr float kEpsilonsAway = 1000.0f; // a small scene has small things to see
    const float distance = std::min(kFarthest, kEpsilonsAway * point.mContext.mfEpsilon);
    return point.movedTo(point.mPosition + point.mNormal * distance);
}

void Light::setCastsShadows(bool casts) {
    mbCastsShadows = casts;
    markChanged();
}

void Light::setTransparentShadows(bool transparent) {
    mbTransparentShadows = transparent;
    markChanged();
}

void Light::setRadius(float radius) {
    mfRadius = radius;
    markChanged();
    parameterChanged(0);
}

void Light::setSamples(int32_t samples) {
    mnSamples = samples;
    markChanged();
    parameterChanged(0);
}

void Light::parameterChanged(int /*index*/) {
    mIntegrator.setSamples(mnSamples);
    mnSamples = mIntegrator.getSamples();
    mPremultipliedColor = mColor * mfIntensity;
}

void Light::addShadowParameters() {
    addBoolParameter("Casts Shadows", &mbCastsShadows);
    addBoolParameter("Transparent Shadows", &mbTransparentShadows);
}

void Light::addExtentParameters() {
    addFloatParameter("Radius", &mfRadius);
    addIntParameter("Samples", &mnSamples);
}

void Light::addColorParameters() {
    addFloatParameter("Intensity", &mfIntensity);
    addFloatParameter("Color", &mColor.x, 4, HINT_COLOR_RGBA);
}

void Light::storeColor(float r, float g, float b) {
    mColor = mPremultipliedColor = {r, g, b, 0};
    mfIntensity = 1;
}

LightSample Light::illuminate(float, float, const ShadingPoint&, int) const { return {}; }

void Light::addSampleContribution(float u, float v, const ShadingPoint& point,
                                  const MaterialBRDF& brdf, const LightTerms& terms,
                                  float4* sum) const {
    LightSample sample = illuminate(u, v, point, 0);
    if (Dot4(point.mNormal, sample.mDirection) <= 0) return;
    if (terms.mbShadows)
        sample.mColor *= traceShadowRay(point, sample.mDirection, sample.mfDistance);
    if (isBlack(sample.mColor)) return;
    *sum += getAttenuation(point.mPosition, sample.mDirection, sample.mfDistance) *
            brdf.evaluate(point.mNormal, point.mView, sample.mDirection, sample.mColor);
}

void Light::addUnorientedSampleContribution(float u, float v, const ShadingPoint& point,
                                            const MaterialBRDF& brdf, bool shadows,
                                            float4* sum) const {
    addScatteredLight(illuminate(u, v, point, 0), point, brdf, shadows, sum);
}

void Light::addScatteredLight(LightSample sample, const ShadingPoint& point,
                              const MaterialBRDF& brdf, bool shadows, float4* sum) const {
    const float4& direction = sample.mDirection;
    if (shadows) sample.mColor *= traceShadowRay(point, direction, sample.mfDistance);
    if (isBlack(sample.mColor)) return;
    *sum += getAttenuation(point.mPosition, direction, sample.mfDistance) *
            brdf.evaluate(direction, direction, direction, sample.mColor);
}

bool Light::getDiffuseSample(float u, float v, const ShadingPoint& point, int index,
                             LightSample* out) const {
    *out = illuminate(u, v, point, index);
    const float cosine = Dot4(out->mDirection, point.mNormal);
    if (cosine < 0) {
        out->mColor = {0, 0, 0, 1};
        return false;
    }
    out->mColor *= cosine;
    return !isBlack(out->mColor); // or a shadow ray would be traced for nothing
}

bool Light::getSpecularSample(float u, float v, const ShadingPoint& point, const float4& axis,
                              float exponent, int /*index*/, LightSample* out) const {
    *out = radianceFromDirection(
        point.mPosition, PointOnHemispherePhongWeighted(u, v, axis, exponent, point.mNormal));
    return true;
}

bool Light::getBRDFSample(float u, float v, const ShadingPoint& point, const PhongBRDF& brdf,
                          bool shadows, LightSample* out) const {
    *out = {};
    const float diffuse = brdf.mDiffuse.x + brdf.mDiffuse.y + brdf.mDiffuse.z;
    const float specular = brdf.mSpecular.x + brdf.mSpecular.y + brdf.mSpecular.z;
    if (!(diffuse + specular >= 1e-6f)) return false;

    const float diffuseShare = std::clamp(diffuse / (diffuse + specular), 0.001f, 0.999f);
    if (RandomUnit() >= diffuseShare) {
        const float4 axis = highlightAxis(point.mView, point.mNormal);
        if (!getSpecularSample(u, v, point, axis, brdf.mfShininess, 0, out)) return false;
        out->mColor *= 1 / (1 - diffuseShare);
    } else {
        if (!getDiffuseSample(u, v, point, 0, out)) return false;
        out->mColor *= 1 / diffuseShare;
    }
    if (shadows) out->mColor *= traceShadowRay(point, out->mDirection, out->mfDistance);
    return true;
}

void Light::addContribution(const ShadingPoint& point, ShadowOrigin* origin,
                            const MaterialBRDF& brdf, const LightTerms& terms, float4* sum) const {
    if (isCulled(point)) return;
    if (!terms.mbShadows || !mbCastsShadows) {
        addUnshadowedContribution(point, brdf, terms, sum);
        return;
    }
    float4 start = point.mPosition;
    if (needsTerminatorOffset(point)) {
        if (!origin->mbValid) *origin = {liftedOrigin(point), true};
        start = origin->mPosition;
    }
    addNextSample(offSurface(point.movedTo(start)), brdf, terms, sum);
}

void Light::addNextSample(const ShadingPoint& point, const MaterialBRDF& brdf,
                          const LightTerms& terms, float4* sum) const {
    const float2 uv =
        isPointLike() ? float2{0, 0} : mProgressiveIntegrator.sample2DForRay(point.mRay);
    addSampleContribution(uv.x, uv.y, point, brdf, terms, sum);
}

void Light::addUnshadowedContribution(const ShadingPoint& point, const MaterialBRDF& brdf,
                                      const LightTerms& terms, float4* sum) const {
    addNextSample(point, brdf, {false, terms.mbDiffuse, terms.mbSpecular}, sum);
}

void Light::integrate(const ShadingPoint& point, const MaterialBRDF& brdf, bool shadows,
                      float4* sum) const {
    mIntegrator.integrateUnorientedSamples(*this, point, brdf, shadows && mbCastsShadows, sum);
}

float4Result Light::traceShadowRay(const ShadingPoint& point, const float4& direction,
                                   float distance) const {
    const float4 visible(1, 1, 1, 0);
    if (!mbCastsShadows || distance <= 0) return visible;

    RenderContext& context = point.mContext;
    if (mbTransparentShadows) {
        Ray ray(point.mPosition, direction);
        ray.inheritSample(point.mRay);
        ray.mfTMax = distance;
        return withW1(context.traceTransparentShadowRay(std::move(ray)));
    }
    Ray ray(point.mRay, point.mPosition, direction);
    ray.mfTMax = distance;
    return context.traceShadowRay(&ray) ? float4(0.0f) : visible;
}

} // namespace ZYN
