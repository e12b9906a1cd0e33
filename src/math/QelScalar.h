// Scalar functions whose exact rounding and edge cases the engine relies on.
#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

// Half away from zero: 2.5 gives 3 and -2.5 gives -3.
inline float QelRound(float x) {
    return static_cast<float>(x >= 0 ? std::floor(x + 0.5) : std::ceil(x - 0.5));
}

// Toward zero.
inline float QelTruncate(float x) { return x < 0 ? std::ceil(x) : std::floor(x); }

// 1 for zero of either sign, -1 for NaN.
inline float QelSign(float x) { return x >= 0 ? 1.0f : -1.0f; }

// The same sign, but at least 0.001 away from zero: for divisors.
inline float QelAwayFromZero(float x) { return std::fabs(x) < 0.001f ? QelSign(x) * 0.001f : x; }

// At least 0.001: for scales, which mustn't flatten or mirror an object.
inline float QelClampMinimum(float x) { return x < 0.001f ? 0.001f : x; }

// The fractional part, always positive. 1 stays 1.
float QelWrapToUnitInterval(float x);

double QelSmoothStep(double edge0, double edge1, double x); // for clients

// (1 - t) a + t b, with the first product in double precision.
inline float QelLerp(float a, float b, float t) {
    return static_cast<float>((1.0 - t) * a + t * b);
}

// The polyline through (0, 0), (midX, midY) and (1, 1).
float QelMidpointRemap(float x, float midX, float midY);

// Spreads the lower end of a material's roughness for the shaders.
float QelRemapRoughnessStrength(float x);

// The angle of the point (x, y) from the positive x axis, from -pi/2 to 3 pi/2; 0 for the origin.
float QelAngleOfPoint(float x, float y);

inline float QelDegToRad(float degrees) { return degrees * 0.017453292f; }
inline float QelRadToDeg(float radians) { return radians * 57.295776f; }

// Rounded down; 0 for everything below 2.
inline int QelLog2Int(int n) { return n < 2 ? 0 : std::bit_width(static_cast<unsigned>(n)) - 1; }

// For clients.
inline bool QelIsPowerOfTwo(int n) {
    return n > 0 && std::has_single_bit(static_cast<unsigned>(n));
}

// The smallest power of two that isn't below n, from 32 to 2^30.
inline int QelNextPowerOfTwoMin32(int n) {
    constexpr int kLargest = 1 << 30;
    if (n <= 32) return 32;
    return n >= kLargest ? kLargest : static_cast<int>(std::bit_ceil(static_cast<unsigned>(n)));
}

// Seconds since 1970, at the resolution of the performance counter. Changes of the system clock
// don't affect it, so differences are true durations.
double QelGetTime(); // for clients
