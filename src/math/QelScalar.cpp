#include "math/QelScalar.h"

#include <algorithm>
#include <chrono>
#include <numbers>

#include "base/QelAssert.h"

float QelWrapToUnitInterval(float x) {
    if (x >= 0 && x <= 1) return x;
    float fraction = x - QelTruncate(x);
    if (fraction < 0) fraction += 1;
    return std::clamp(fraction, 0.0f, 1.0f);
}

double QelSmoothStep(double edge0, double edge1, double x) {
    double t = (x - edge0) / (edge1 - edge0);
    if (t < 0) return 0;
    if (t > 1) t = 1;
    return (3 - 2 * t) * t * t;
}

float QelMidpointRemap(float x, float midX, float midY) {
    constexpr float kLowest = 1e-5f, kHighest = 0.99999f;
    if (!QEL_ASSERT(midX >= kLowest && midX <= kHighest,
                    "The midpoint's x is too close to 0 or 1") ||
        !QEL_ASSERT(midY >= kLowest && midY <= kHighest, "The midpoint's y is too close to 0 or 1"))
        return x;
    if (x <= 0) return 0;
    if (x >= 1) return 1;
    if (x <= midX) return x / midX * midY;
    const float t = (x - midX) / (1 - midX);
    return (1 - t) * midY + t;
}

float QelRemapRoughnessStrength(float x) { return QelMidpointRemap(x, 0.6f, 0.1f); }

float QelAngleOfPoint(float x, float y) {
    constexpr double kPi = std::numbers::pi;
    if (x == 0) return static_cast<float>(y > 0 ? kPi / 2 : y < 0 ? -kPi / 2 : 0);
    const double angle = std::atan(std::fabs(static_cast<double>(y)) / std::fabs(x));
    if (y > 0) return static_cast<float>(x > 0 ? angle : kPi - angle);
    return static_cast<float>(x > 0 ? -angle : kPi + angle);
}

double QelGetTime() {
    using Seconds = std::chrono::duration<double>;
    const auto counter = [] {
        return Seconds(std::chrono::steady_clock::now().time_since_epoch()).count();
    };
    static const double offset =
        Seconds(std::chrono::system_clock::now().time_since_epoch()).count() - counter();
    return offset + counter();
}
