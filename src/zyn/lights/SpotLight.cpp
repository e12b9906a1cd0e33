#include "zyn/lights/SpotLight.h"

#include <algorithm>
#include <cmath>

namespace ZYN {

SpotLight::SpotLight() {
    addShadowParameters();
    addExtentParameters();
    addFloatParameter("Position", &mPosition.x, 3);
    addFloatParameter("Direction", &mDirection.x, 3);
    addColorParameters();
    addFloatParameter("Attenuation", &mAttenuation.x, 4);
    addFloatParameter("Falloff", &mFalloff.x, 4);
    parameterChanged(0);
}

void SpotLight::parameterChanged(int index) {
    Light::parameterChanged(index);
    mDirection = normalize(mDirection, FLT_MIN, {0, 0, 1, 0});
}

void SpotLight::setDirection(float x, float y, float z) {
    mDirection = normalize(float4(-x, -y, -z, 0), FLT_MIN, {0, 0, 1, 0});
}

void SpotLight::setConeAngles(float outer, float inner, float exponent) {
    constexpr float kHalfDegree = kPi / 360;
    const float outerCosine = std::cos(outer * kHalfDegree);
    mFalloff = {outerCosine, std::cos(inner * kHalfDegree), exponent, outerCosine};
}

bool SpotLight::needsTerminatorOffset(const ShadingPoint& point) const {
    constexpr float kLowestCosine = 0.15f;
    return Dot4(directionFrom(point.mPosition), point.mGeometricNormal) <= kLowestCosine;
}

bool SpotLight::isCulled(const ShadingPoint& point) const {
    return mfIntensity <= 0 || mFalloff.x > Dot4(mDirection, directionFrom(point.mPosition));
}

float4Result SpotLight::getAttenuation(const float4& position, const float4&,
                                       float distance) const {
    const float cosine = Dot4(mDirection, directionFrom(position));
    return float4(getConeFactor(cosine) * getDistanceFalloff(distance));
}

float SpotLight::getConeFactor(float cosine) const {
    if (!(mFalloff.z > 0)) return smoothStep(mFalloff.x, mFalloff.y, cosine);

    // Rounding can leave the cosine slightly above 1. Cones of 180 degrees and more don't have this
    // falloff.
    const float angle = std::acos(std::clamp(cosine, -1.0f, 1.0f));
    const float phase = 2 * mFalloff.w * std::pow(angle / mFalloff.w, mFalloff.z);
    return std::fabs(phase) < kPi / 2 ? std::cos(phase)
                                      : 0; // the cosine would rise again farther out
}

} // namespace ZYN
