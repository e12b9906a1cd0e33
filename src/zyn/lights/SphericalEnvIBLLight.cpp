#include "zyn/lights/SphericalEnvIBLLight.h"

#include <algorithm>

#include "zyn/lighting/PhongBRDF.h"
#include "zyn/lighting/ReflectRefract.h"
#include "zyn/ray/Ray.h"
#include "zyn/samplers/UtilsSampling.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

constexpr float kInfinitelyFar = 1e8f;
constexpr float kNothingBetween = 0; // a distance without room for shadows

// Sharper highlights are narrower than the resolution of the background's samples.
constexpr float kLargestSampledExponent = 50;

// Other surfaces see highlights as wide as this. A sharp one would meet the sun so rarely, and be
// so bright then, that it left dots in the shade. Much wider ones would lose the patch of light
// that a polished plate throws onto a wall.
constexpr float kSoftExponent = 20;

constexpr LightSample kNoLight = {{1, 0, 0, 0}, kInfinitelyFar, {0, 0, 0, 0}};

// On a matt surface. Nine harmonics dip below zero opposite a sun.
float4 diffuseLight(const BackgroundShader& background, const float4& normal) {
    return Max(background.getDiffuseColor(normal).mColor, float4(0.0f));
}

float meanChannel(const float4& color) { return (color.x + color.y + color.z) / 3; }

} // namespace

SphericalEnvIBLLight::SphericalEnvIBLLight() {
    mbCastsShadows = mbTransparentShadows = mbEvaluateHighlights = true;
    addShadowParameters();
    addBoolParameter("Evaluate Highlights", &mbEvaluateHighlights);
    addIntParameter("Samples", &mnSamples);
    addFloatParameter("Color", &mParameterColor.x, 4, HINT_COLOR_RGBA);
    addBoolParameter("Steady", &mbSteady);
    parameterChanged(0);
}

void SphericalEnvIBLLight::setColor(float r, float g, float b) {
    mParameterColor = mColor = {r, g, b, 0};
    mfIntensity = 1;
    markChanged();
}

void SphericalEnvIBLLight::setBackground(const Ref<IBackgroundShader>& background) {
    mpBackground = Ref<BackgroundShader>(background);
    markChanged();
}

bool SphericalEnvIBLLight::usesEnvironmentSampling() const {
    return Sky(mpBackground.get()).mayHaveSun();
}

LightSample SphericalEnvIBLLight::lightFrom(const DrawnDirection& drawn) const {
    return {drawn.mDirection, kInfinitelyFar,
            mpBackground->shadeReflection(drawn.mDirection, false).mColor * drawn.mfWeight};
}

void SphericalEnvIBLLight::addSampleContribution(float u, float v, const ShadingPoint& point,
                                                 const MaterialBRDF& brdf, const LightTerms& terms,
                                                 float4* sum) const {
    if (!mpBackground) return;
    if (mbSteady && terms.mbDiffuse)
        *sum += brdf.reflectDiffuse(diffuseLight(*mpBackground, point.mNormal));
    const LightTerms wanted = {terms.mbShadows, terms.mbDiffuse && !mbSteady,
                               terms.mbSpecular && mbEvaluateHighlights};
    *sum += brdf.illuminate(*this, u, v, point, wanted);
}

// Samples lie on one side of the normal, and smoke is lit from both.
void SphericalEnvIBLLight::addUnorientedSampleContribution(float u, float v,
                                                           const ShadingPoint& point,
                                                           const MaterialBRDF& brdf, bool shadows,
                                                           float4* sum) const {
    Light::addUnorientedSampleContribution(u, v, point, brdf, shadows, sum);
    Light::addUnorientedSampleContribution(u, v, point.turnedRound(), brdf, shadows, sum);
}

LightSample SphericalEnvIBLLight::illuminate(float u, float v, const ShadingPoint& point,
                                             int /*index*/) const {
    if (!mpBackground) return kNoLight;
    if (!usesEnvironmentSampling()) return lightFrom({PointOnHemisphere(u, v, point.mNormal), 2});
    return lightFrom(mpBackground->sampleRadiance(u, v, point.mNormal));
}

bool SphericalEnvIBLLight::getDiffuseSample(float u, float v, const ShadingPoint& point,
                                            int /*index*/, LightSample* out) const {
    *out = kNoLight;
    if (!mpBackground) return false;
    if (!usesEnvironmentSampling()) {
        *out = lightFrom({PointOnHemisphereCosineWeighted(u, v, point.mNormal), 1});
        return true;
    }
    const DrawnDirection drawn = mpBackground->sampleDiffuse(u, v, point.mNormal);
    if (!(drawn.mfWeight > 0)) return false;
    *out = lightFrom(drawn);
    return true;
}

bool SphericalEnvIBLLight::getSpecularSample(float u, float v, const ShadingPoint& point,
                                             const float4& axis, float exponent, int /*index*/,
                                             LightSample* out) const {
    *out = kNoLight;
    if (!mpBackground) return false;
    if (point.mRay.getCounter(COUNT_DIFFUSE) > 0) exponent = std::min(exponent, kSoftExponent);
    const auto lookAlong = [&](const float4& direction) {
        *out = lightFrom({direction, 1});
        out->mColor = Sky(mpBackground.get()).limit(point.mRay, out->mColor);
    };
    if (mbSteady) {
        // The middle of the highlight stands for all of it. A wide one comes from all around: what
        // stands in its middle hides little of it, and would show on a matt surface as a sharp
        // mirror image.
        if (exponent < kLargestSampledExponent)
            *out = {axis, kNothingBetween, diffuseLight(*mpBackground, axis)};
        else
            lookAlong(axis);
        return true;
    }
    if (!(exponent < kLargestSampledExponent) || !usesEnvironmentSampling()) {
        lookAlong(PointOnHemispherePhongWeighted(u, v, axis, exponent, point.mNormal));
        return true;
    }
    const DrawnDirection drawn = mpBackground->samplePhong(u, v, axis, exponent);
    if (!(drawn.mfWeight > 0)) return false;
    *out = lightFrom(drawn);
    return true;
}

LightSample SphericalEnvIBLLight::environmentRadiance(const float4& direction) const {
    return mpBackground ? lightFrom({direction, 1}) : kNoLight;
}

bool SphericalEnvIBLLight::sampleAndShade(float u, float v, const ShadingPoint& point,
                                          const PhongBRDF& brdf, bool shadows,
                                          LightSample* out) const {
    *out = kNoLight;
    const float diffuse = meanChannel(brdf.mDiffuse), specular = meanChannel(brdf.mSpecular);
    if (!mpBackground || !(diffuse + specular >= 1e-6f)) return false;

    if (mbEvaluateHighlights) {
        const DrawnDirection drawn = mpBackground->sampleMaterial(
            u, v, point.mNormal, highlightAxis(point.mView, point.mNormal), brdf.mfShininess,
            diffuse, specular);
        if (!(drawn.mfWeight > 0)) return false;
        *out = lightFrom(drawn);
    } else if (!getDiffuseSample(u, v, point, 0, out)) {
        return false;
    }
    if (shadows) out->mColor *= traceShadowRay(point, out->mDirection, out->mfDistance);
    out->mColor = brdf.evaluate(point.mNormal, point.mView, out->mDirection, out->mColor);
    return !isBlack(out->mColor);
}

void SphericalEnvIBLLight::addUnshadowedContribution(const ShadingPoint& point,
                                                     const MaterialBRDF& brdf,
                                                     const LightTerms& terms, float4* sum) const {
    if (!mpBackground) return;
    Light::addUnshadowedContribution(point, brdf, {terms.mbShadows, terms.mbDiffuse, false}, sum);
}

} // namespace ZYN
