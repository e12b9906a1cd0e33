#include "zyn/samplers/UtilsSampling.h"

#include <algorithm>
#include <cmath>

#include "zyn/core/Trace.h"
#include "zyn/lights/OrthonormalFrame.h"

namespace ZYN {
namespace {

constexpr float k2Pi = 6.2831855f;

// Keeps directions away from the pole and the horizon, where the formulas lose their footing. Not a
// number gives the lower end.
float insideUnit(float x) { return x > 1e-6f ? std::min(x, 0.9999f) : 1e-6f; }

float azimuth(float randPhi) {
    ZYN_QEL_ASSERT(randPhi >= 0);
    return k2Pi * std::fabs(randPhi);
}

float4 directionAround(const float4& axis, float phi, float sine, float cosine) {
    OrthonormalFrame frame;
    frame.setFromNormal(axis);
    return transformDirection({sine * std::cos(phi), sine * std::sin(phi), cosine, 0},
                              frame.toMatrix());
}

} // namespace

float4 PointOnHemisphere(float u, float randTheta, const float4& normal) {
    const float phi = azimuth(u);
    ZYN_QEL_ASSERT(randTheta >= 0);
    const float cosine = insideUnit(randTheta);
    return directionAround(normal, phi, std::sqrt(1 - cosine * cosine), cosine);
}

float4 PointOnHemisphereCosineWeighted(float u, float randTheta, const float4& normal) {
    const float phi = azimuth(u);
    ZYN_QEL_ASSERT(randTheta >= 0);
    const float share = insideUnit(randTheta);
    return directionAround(normal, phi, std::sqrt(1 - share), std::sqrt(share));
}

float4 PointOnHemispherePhongWeighted(float u, float v, const float4& axis, float exponent,
                                      const float4& normal) {
    if (std::fabs(exponent + 1) < 1e-22f) {
        ZYN_QEL_ASSERT(false, "Bad Phong Power Math");
        exponent = 1;
    }
    float cosine = std::pow(insideUnit(v), 1 / (exponent + 1));
    float sineSquared = 1 - cosine * cosine;
    if (!(sineSquared >= 0 && std::isfinite(sineSquared))) {
        ZYN_QEL_ASSERT(false, "Bad cosineThetaSquared Math");
        sineSquared = 0;
        cosine = 1;
    }
    float4 direction =
        directionAround(axis, azimuth(insideUnit(u)), std::sqrt(sineSquared), cosine);
    const float height = Dot4(normal, direction);
    if (height < 0) direction -= normal * (2 * height);
    if (!isFinite4(direction)) {
        ZYN_QEL_ASSERT(false, "Bad PointOnHemispherePhongWeighted Math");
        return {0, 0, 1, 0};
    }
    return direction;
}

} // namespace ZYN
