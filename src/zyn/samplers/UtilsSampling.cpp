#include "zyn/samplers/UtilsSampling.h"

#include <algorithm>
#include <cmath>

#include "zyn/core/Trace.h"
#include "zyn/math/OrthonormalFrame.h"

namespace ZYN {
namespace {

float azimuth(float randPhi) {
    ZYN_QEL_ASSERT(randPhi >= 0);
    return 2 * kPi * std::fabs(randPhi);
}

float4 directionAround(const float4& axis, float phi, float sine, float cosine) {
    OrthonormalFrame frame;
    frame.setFromNormal(axis);
    return TransformDirection(frame.toMatrix(),
                              {sine * std::cos(phi), sine * std::sin(phi), cosine, 0});
}

} // namespace

float InsideUnit(float x) { return x > 1e-6f ? std::min(x, 0.9999f) : 1e-6f; }

float PhongLobe(float cosine, float exponent) {
    return std::pow(cosine, exponent) * (exponent + 2) * 0.5f;
}

float4 PointOnHemisphere(float u, float randTheta, const float4& normal) {
    const float phi = azimuth(u);
    ZYN_QEL_ASSERT(randTheta >= 0);
    const float cosine = InsideUnit(randTheta);
    return directionAround(normal, phi, std::sqrt(1 - cosine * cosine), cosine);
}

float4 PointOnHemisphereCosineWeighted(float u, float randTheta, const float4& normal) {
    const float phi = azimuth(u);
    ZYN_QEL_ASSERT(randTheta >= 0);
    const float share = InsideUnit(randTheta);
    return directionAround(normal, phi, std::sqrt(1 - share), std::sqrt(share));
}

float4 PointOnHemispherePhongWeighted(float u, float v, const float4& axis, float exponent,
                                      const float4& normal) {
    if (!ZYN_QEL_ASSERT(!(std::fabs(exponent + 1) < 1e-22f),
                        "The highlight needs an exponent other than -1"))
        exponent = 1;
    float cosine = std::pow(InsideUnit(v), 1 / (exponent + 1));
    float sineSquared = 1 - cosine * cosine;
    if (!ZYN_QEL_ASSERT(sineSquared >= 0 && std::isfinite(sineSquared),
                        "The highlight's cosine is out of range")) {
        sineSquared = 0;
        cosine = 1;
    }
    float4 direction =
        directionAround(axis, azimuth(InsideUnit(u)), std::sqrt(sineSquared), cosine);
    const float height = Dot4(normal, direction);
    if (height < 0) direction -= normal * (2 * height);
    if (!ZYN_QEL_ASSERT(isFinite4(direction), "The sampled direction isn't finite"))
        return {0, 0, 1, 0};
    return direction;
}

} // namespace ZYN
