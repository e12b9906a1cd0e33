#include "zyn/lights/DirectionalLight.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "zyn/math/OrthonormalFrame.h"

namespace ZYN {
namespace {

constexpr float kHalfAngle = kPi / 4; // of the cone, for each unit of radius
constexpr float kHemisphereRadius = 2;
constexpr float kSphereRadius = 4;

} // namespace

DirectionalLight::DirectionalLight() {
    addShadowParameters();
    addExtentParameters();
    addFloatParameter("Direction", &mDirection.x, 4);
    addColorParameters();
    parameterChanged(0);
}

void DirectionalLight::parameterChanged(int index) {
    Light::parameterChanged(index);
    OrthonormalFrame frame;
    frame.setFromNormal(mDirection);
    mFrameMatrix = frame.toMatrix();

    // A negative radius first narrows the lit side, and then counts as 0.
    mfCullThreshold = mfRadius < kHemisphereRadius ? -std::sin(mfRadius * kHalfAngle) : -1;
    mfRadius = mfRadius > 0 ? std::min(mfRadius, kSphereRadius) : 0;
    mfConeCosine = std::cos(mfRadius * kHalfAngle);
}

void DirectionalLight::setDirection(float x, float y, float z) {
    mDirection = normalize(float4(-x, -y, -z, 0), 1e-18f, {0, 0, 1, 0});
    parameterChanged(0);
}

bool DirectionalLight::needsTerminatorOffset(const ShadingPoint& point) const {
    constexpr float kLowestCosine = 0.05f;
    return Dot4(mDirection, point.mGeometricNormal) <= kLowestCosine;
}

bool DirectionalLight::isCulled(const ShadingPoint& point) const {
    return mfIntensity <= 0 || !(Dot4(mDirection, point.mNormal) > mfCullThreshold);
}

LightSample DirectionalLight::illuminate(float u, float v, const ShadingPoint&, int) const {
    float4 direction = mFrameMatrix[2];
    if (!isPointLike()) {
        const float phi = 2 * kPi * u;
        const float cosine = 1 - (1 - mfConeCosine) * v;
        const float sine = std::sqrt(std::max(1 - cosine * cosine, 0.0f));
        direction = TransformDirection(mFrameMatrix,
                                       {std::cos(phi) * sine, std::sin(phi) * sine, cosine, 0});
    }
    return {normalize(direction), std::numeric_limits<float>::infinity(), mPremultipliedColor};
}

} // namespace ZYN
