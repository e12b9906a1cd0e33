// Angles in half turns, where 1 is 180 degrees: the unit for images of the surroundings. Each lane
// is one angle. The polynomials are as exact as a float, have no branches, and are much faster than
// the C library.
#pragma once

#include <cfloat>

#include "zyn/math/Vector.h"

namespace ZYN {

// From the x axis to the point (x, y): -1 to 1, with the sign of y, even for zeros.
inline float4 angleInHalfTurns(const float4& y, const float4& x) {
    const __m128 signBit = _mm_set1_ps(-0.0f);
    const __m128 height = _mm_andnot_ps(signBit, y), width = _mm_andnot_ps(signBit, x);

    // Up to an eighth of a turn the quotient is at most 1; beyond it, the axes are exchanged.
    const __m128 longer = _mm_max_ps(_mm_max_ps(height, width), _mm_set1_ps(FLT_MIN));
    const float4 q = _mm_div_ps(_mm_min_ps(height, width), longer);
    const float4 q2 = q * q, q4 = q2 * q2;
    const float4 a = float4(0.318309699f) + float4(-0.106092936f) * q2;
    const float4 b = float4(0.0634982952f) + float4(-0.0443000484f) * q2;
    const float4 c = float4(0.0307545161f) + float4(-0.0178747687f) * q2;
    const float4 d = float4(0.00700854364f) + float4(-0.00130331385f) * q2;
    const float4 low = (a + b * q4 + (c + d * q4) * (q4 * q4)) * q;

    // |offset - angle| is the angle itself for an offset of 0, and otherwise its complement.
    const __m128 steep = _mm_and_ps(_mm_cmpgt_ps(height, width), _mm_set1_ps(0.5f));
    const __m128 upright = _mm_andnot_ps(signBit, _mm_sub_ps(steep, low));
    const __m128 behind = _mm_and_ps(_mm_cmplt_ps(x, _mm_setzero_ps()), _mm_set1_ps(1.0f));
    const __m128 angle = _mm_andnot_ps(signBit, _mm_sub_ps(behind, upright));
    return _mm_or_ps(angle, _mm_and_ps(signBit, y));
}

// For angles from -1.5 to 1.5.
inline float4 sineOfHalfTurns(const float4& angle) {
    const __m128 signBit = _mm_set1_ps(-0.0f);
    const __m128 size = _mm_andnot_ps(signBit, angle);
    const float4 x = _mm_min_ps(size, _mm_sub_ps(_mm_set1_ps(1.0f), size));
    const float4 x2 = x * x, x4 = x2 * x2;
    const float4 a = float4(3.14159259f) + float4(-5.16770727f) * x2;
    const float4 b = float4(2.55003624f) + float4(-0.598068871f) * x2;
    const float4 sine = (a + (b + float4(0.0772596564f) * x4) * x4) * x;
    return _mm_xor_ps(sine, _mm_and_ps(signBit, angle));
}

} // namespace ZYN
