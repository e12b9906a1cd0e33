// The ray tracer's vector arithmetic on float4: points have w = 1, directions w = 0.
//
// Reciprocals and square roots refine the processor's estimate by one Newton step, which is faster
// than a division and exact to about 22 bits.
#pragma once

#include <cfloat>
#include <cmath>

#include "math/float4.h"

namespace ZYN {

using ::float4;

// What functions return in place of a float4 where every ray calls them and they aren't inlined.
// The struct would come in two registers, and the caller would have to wait for the memory in which
// it is put together.
using float4Result = __m128;

// Beyond every coordinate of a scene: the limit of empty boxes and untraced rays.
constexpr float kBigValuef = 1e16f;

constexpr float kPi = 3.1415927f;

// A texture coordinate, or the scale or offset that is applied to one.
struct float2 {
    float x, y;

    float& operator[](int axis) { return (&x)[axis]; }
    const float& operator[](int axis) const { return (&x)[axis]; }
};

inline float2 operator+(float2 a, float2 b) { return {a.x + b.x, a.y + b.y}; }
inline float2 operator-(float2 a, float2 b) { return {a.x - b.x, a.y - b.y}; }
inline float2 operator*(float2 a, float2 b) { return {a.x * b.x, a.y * b.y}; }
inline float2 scale2(float2 v, float s) { return {v.x * s, v.y * s}; }

// The nearest whole numbers, for magnitudes below 2^23 (larger floats are whole already).
inline float4 round4(const float4& v) {
    const __m128 sign = _mm_and_ps(v, _mm_set1_ps(-0.0f));
    const __m128 shift = _mm_or_ps(sign, _mm_set1_ps(8388608.0f));
    return _mm_sub_ps(_mm_add_ps(v, shift), shift);
}

// The largest whole numbers not above v. For a tiny negative v, v - floor4(v) can round to exactly
// 1, so limit an index computed from it.
inline float4 floor4(const float4& v) {
    const __m128 nearest = round4(v);
    const __m128 above = _mm_and_ps(_mm_cmpgt_ps(nearest, v), _mm_set1_ps(1.0f));
    return _mm_sub_ps(nearest, above);
}

inline float4 clamp4(const float4& v, const float4& low, const float4& high) {
    return Min(Max(v, low), high);
}

inline bool isFinite4(const float4& v) {
    const __m128 magnitude = _mm_andnot_ps(_mm_set1_ps(-0.0f), v);
    return _mm_movemask_ps(_mm_cmple_ps(magnitude, _mm_set1_ps(FLT_MAX))) == 0xF;
}

inline bool hasNaN4(const float4& v) { return _mm_movemask_ps(_mm_cmpunord_ps(v, v)) != 0; }

// 1 / v, lane by lane. 0 gives NaN: rays replace zeros first (withoutZeros). The step is 2r - (v r)
// r because r * r overflows for v = 1e-20.
inline float4 reciprocal(const float4& v) {
    const __m128 r = _mm_rcp_ps(v);
    return _mm_sub_ps(_mm_add_ps(r, r), _mm_mul_ps(_mm_mul_ps(v, r), r));
}

inline float reciprocal(float v) {
    const float r = _mm_cvtss_f32(_mm_rcp_ss(_mm_set_ss(v)));
    return (r + r) - (v * r) * r;
}

// 1 / sqrt(s) for a positive, normal s.
inline float reciprocalSqrt(float s) {
    const float r = _mm_cvtss_f32(_mm_rsqrt_ss(_mm_set_ss(s)));
    return 0.5f * r * (3.0f - (s * r) * r);
}

inline float length(const float4& v) { return std::sqrt(Dot4(v, v)); }

// v at unit length if its squared length is at least `smallest`, else `fallback`, also for NaN.
inline float4 normalize(const float4& v, float smallest, const float4& fallback) {
    const float s = Dot4(v, v);
    return s >= smallest && s <= FLT_MAX ? v * reciprocalSqrt(s) : fallback;
}

// v at unit length; zero for a vector without length or with NaN.
inline float4 normalize(const float4& v) { return normalize(v, FLT_MIN, float4(0.0f)); }

// Every ray goes through the next three. They work on whole registers: what is put together from
// its parts in memory would have to be waited for.

inline float4 withW1(const float4& v) {
    const __m128 xyz = _mm_castsi128_ps(_mm_setr_epi32(-1, -1, -1, 0));
    return _mm_or_ps(_mm_and_ps(xyz, v), _mm_setr_ps(0, 0, 0, 1));
}

// A direction that can be divided by: zeros become 1e-20, and so does what is so small that no
// float holds its reciprocal. w stays as it is.
inline float4 withoutZeros(const float4& direction) {
    const __m128 size = _mm_andnot_ps(_mm_set1_ps(-0.0f), direction);
    const __m128 zeros = _mm_cmplt_ps(size, _mm_set1_ps(FLT_MIN));
    // The fourth lane takes 0 for a zero.
    return _mm_or_ps(_mm_andnot_ps(zeros, direction),
                     _mm_and_ps(zeros, _mm_setr_ps(1e-20f, 1e-20f, 1e-20f, 0)));
}

// The reciprocals that the tree walks multiply by, for a direction without zeros; w is 0.
inline float4 inverseDirection(const float4& direction) {
    const __m128 xyz = _mm_castsi128_ps(_mm_setr_epi32(-1, -1, -1, 0));
    return _mm_and_ps(reciprocal(direction), xyz);
}

} // namespace ZYN
