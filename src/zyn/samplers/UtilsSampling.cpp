/*
 * Turns two uniform numbers into a direction around an axis. Each distribution only chooses the
 * cosine to the axis; directionAround then adds the turn and brings the result into the axis's
 * frame.
 */
#include "zyn/samplers/UtilsSampling.h"

#include <algorithm>
#include <cmath>

#include "zyn/core/Trace.h"
#include "zyn/math/HalfTurns.h"
#include "zyn/math/OrthonormalFrame.h"

namespace ZYN {
namespace {

// `randPhi` is the share of a turn around the axis.
float4 directionAround(const float4& axis, float randPhi, float sine, float cosine) {
    ZYN_QEL_ASSERT(randPhi >= 0);
    const float angle = 2 * std::fabs(randPhi);
    // The angle's cosine and sine, since sin(0.5 - angle) in half turns is the cosine. A randPhi
    // of 0.25 makes the angle 0.5 and the sines 0 and 1, which points along frame.mY.
    const float4 sines = sineOfHalfTurns(_mm_setr_ps(0.5f - angle, 1 - angle, 0, 0));
    OrthonormalFrame frame;
    frame.setFromNormal(axis);
    return frame.mX * (sine * sines.x) + frame.mY * (sine * sines.y) + frame.mZ * cosine;
}

} // namespace

float InsideUnit(float x) { return x > 1e-6f ? std::min(x, 0.9999f) : 1e-6f; }

float PhongLobe(float cosine, float exponent) {
    return std::pow(cosine, exponent) * (exponent + 2) * 0.5f;
}

float4Result PointOnHemisphere(float u, float randTheta, const float4& normal) {
    ZYN_QEL_ASSERT(randTheta >= 0);
    // Bands of equal height on a sphere have equal areas, so a uniform cosine spreads evenly.
    const float cosine = InsideUnit(randTheta);
    return directionAround(normal, u, std::sqrt(1 - cosine * cosine), cosine);
}

float4Result PointOnHemisphereCosineWeighted(float u, float randTheta, const float4& normal) {
    ZYN_QEL_ASSERT(randTheta >= 0);
    const float share = InsideUnit(randTheta);
    return directionAround(normal, u, std::sqrt(1 - share), std::sqrt(share));
}

float4Result PointOnHemispherePhongWeighted(float u, float v, const float4& axis, float exponent,
                                            const float4& normal) {
    if (!ZYN_QEL_ASSERT(!(std::fabs(exponent + 1) < 1e-22f),
                        "The highlight needs an exponent other than -1"))
        exponent = 1;
    // Inverts the cumulative distribution of cosine^exponent: v = 0.5 and exponent 9 give 0.5^0.1,
    // about 0.93.
    float cosine = std::pow(InsideUnit(v), 1 / (exponent + 1));
    float sineSquared = 1 - cosine * cosine;
    // An exponent below -1 makes the cosine exceed 1 and ends here, with the axis itself as the
    // direction.
    if (!ZYN_QEL_ASSERT(sineSquared >= 0 && std::isfinite(sineSquared),
                        "The highlight's cosine is out of range")) {
        sineSquared = 0;
        cosine = 1;
    }
    float4 direction = directionAround(axis, InsideUnit(u), std::sqrt(sineSquared), cosine);
    const float height = Dot4(normal, direction);
    // A height of -0.3 becomes 0.3, provided the normal has unit length.
    if (height < 0) direction -= normal * (2 * height);
    if (!ZYN_QEL_ASSERT(isFinite4(direction), "The sampled direction isn't finite"))
        return float4(0, 0, 1, 0);
    return direction;
}

} // namespace ZYN
