// Four floats in one SSE register's layout: points carry w = 1, directions w = 0.
#pragma once

#include <emmintrin.h>

struct alignas(16) float4 {
    float x, y, z, w;

    float4() = default; // leaves the values undefined, as hot loops need it
    constexpr float4(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}
    explicit constexpr float4(float all) : x(all), y(all), z(all), w(all) {}
    float4(__m128 lanes) { _mm_store_ps(&x, lanes); }

    operator __m128() const { return _mm_load_ps(&x); }
    float& operator[](int lane) { return (&x)[lane]; }
    const float& operator[](int lane) const { return (&x)[lane]; }
};

inline float4 operator+(const float4& a, const float4& b) { return _mm_add_ps(a, b); }
inline float4 operator-(const float4& a, const float4& b) { return _mm_sub_ps(a, b); }
inline float4 operator*(const float4& a, const float4& b) { return _mm_mul_ps(a, b); }
inline float4 operator/(const float4& a, const float4& b) { return _mm_div_ps(a, b); }
inline float4 operator*(const float4& a, float s) { return _mm_mul_ps(a, _mm_set1_ps(s)); }
inline float4 operator*(float s, const float4& a) { return a * s; }
inline float4 operator-(const float4& a) { return _mm_xor_ps(a, _mm_set1_ps(-0.0f)); }
inline float4& operator+=(float4& a, const float4& b) { return a = a + b; }
inline float4& operator-=(float4& a, const float4& b) { return a = a - b; }
inline float4& operator*=(float4& a, const float4& b) { return a = a * b; }
inline float4& operator*=(float4& a, float s) { return a = a * s; }

// Lane by lane. If a lane has a NaN, the result is that of b.
inline float4 Min(const float4& a, const float4& b) { return _mm_min_ps(a, b); }
inline float4 Max(const float4& a, const float4& b) { return _mm_max_ps(a, b); }

// Masks: all bits set in the lanes where v is at most, or less than, the limit. No bits for NaN.
// For clients.
inline float4 AtMost(const float4& limit, const float4& v) { return _mm_cmple_ps(v, limit); }
inline float4 LessThan(const float4& limit, const float4& v) { return _mm_cmplt_ps(v, limit); }

inline float Dot3(const float4& a, const float4& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline float Dot4(const float4& a, const float4& b) { return Dot3(a, b) + a.w * b.w; }

// The cross product of the first three lanes; w is 0.
inline float4 Cross(const float4& a, const float4& b) {
    return float4(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x, 0);
}
