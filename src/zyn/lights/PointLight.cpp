#include "zyn/lights/PointLight.h"

#include <cmath>

namespace ZYN {

PointLight::PointLight() {
    addShadowParameters();
    addExtentParameters();
    addFloatParameter("Position", &mPosition.x, 3);
    addColorParameters();
    addFloatParameter("Attenuation", &mAttenuation.x, 4);
    parameterChanged(0);
}

bool PointLight::needsTerminatorOffset(const ShadingPoint& point) const {
    constexpr float kLowestCosine = 0.05f;
    const float4 toLight = mPosition - point.mPosition;
    return Dot4(toLight, point.mGeometricNormal) <= kLowestCosine * length(toLight);
}

// Culled if the whole disk is below the surface.
bool PointLight::isCulled(const ShadingPoint& point) const {
    if (mfIntensity <= 0) return true;
    const float4 toLight = mPosition - point.mPosition;
    if (Dot4(toLight, point.mNormal) >= 0) return false; // most points need no more than this
    const float reach = std::sqrt(mfRadius * mfRadius + Dot4(toLight, toLight));
    return -mfRadius > reach * Dot4(normalize(toLight), point.mNormal);
}

} // namespace ZYN
