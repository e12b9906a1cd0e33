#include "zyn/lights/BounceLight.h"

#include <cmath>

#include "zyn/lighting/MaterialBRDF.h"
#include "zyn/samplers/UtilsSampling.h"

namespace ZYN {

BounceLight::BounceLight() {
    mbCastsShadows = mbTransparentShadows = true;
    addShadowParameters();
    addBoolParameter("Evaluate Highlights", &mbEvaluateHighlights);
    addIntParameter("Samples", &mnSamples);
    addFloatParameter("Color", &mColor.x, 4, HINT_COLOR_RGBA);
    parameterChanged(0);
}

void BounceLight::setColor(float r, float g, float b) { storeColor(r, g, b); }

void BounceLight::setBackground(const Ref<IBackgroundShader>& background) {
    mpBackground = Ref<BackgroundShader>(background);
}

LightSample BounceLight::environmentRadiance(const float4& direction) const {
    constexpr float kFarAway = 1e8f;
    if (!mpBackground) return {direction, kFarAway, float4(0.0f)};
    return {direction, kFarAway, mpBackground->shadeReflection(direction, false).mColor};
}

bool BounceLight::sampleHemisphere(float u, float v, const ShadingPoint& point,
                                   LightSample* out) const {
    *out = environmentRadiance(PointOnHemisphere(u, v, point.mNormal));
    out->mColor *= kPi / 2;
    return mpBackground != nullptr;
}

void BounceLight::addBRDFContribution(float u, float v, const ShadingPoint& point,
                                      const MaterialBRDF& brdf, bool shadows, float4* sum) const {
    *sum += brdf.illuminate(*this, u, v, point, {shadows, true, mbEvaluateHighlights});
}

} // namespace ZYN
