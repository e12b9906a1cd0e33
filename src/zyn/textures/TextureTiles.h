// The four kinds of tiles, by what they keep of a texel: one or four channels, as bytes or floats.
#pragma once

#include <cmath>

#include "zyn/textures/TextureTile2D.h"

namespace ZYN {

inline uint8_t packByte(float value) {
    const float scaled = value * 255;
    if (!(scaled < 255)) return 255; // NaN too
    return scaled > 0 ? static_cast<uint8_t>(scaled) : 0;
}

// How far a float may be from a byte's value, in steps of bytes: what dividing by 255 leaves.
constexpr float kByteRounding = 1e-4f;

struct GreyByteFormat {
    using Texel = uint8_t;
    using Blend = float;

    static float blendable(uint8_t c) { return c; }
    static float4 expand(float c) {
        const float grey = c * (1.0f / 255);
        return {grey, grey, grey, 1};
    }
    static uint8_t pack(const float4& value) { return packByte(value.x); }
    static bool packExactly(const void* pixel, uint8_t* texel) {
        float value;
        std::memcpy(&value, pixel, sizeof value);
        const float steps = value * 255;
        if (!(steps > -1 && steps < 256)) return false;
        *texel = static_cast<uint8_t>(steps + 0.5f);
        return std::fabs(steps - *texel) <= kByteRounding;
    }
    static uint8_t placeholder() { return 128; } // middle grey
    static bool isSuspicious(uint8_t) { return false; }
};

struct ColorByteFormat {
    using Texel = uint32_t; // red lies first in memory
    using Blend = float4;

    static float4 blendable(uint32_t texel) {
        const __m128i zero = _mm_setzero_si128();
        const __m128i words = _mm_unpacklo_epi8(_mm_cvtsi32_si128(static_cast<int>(texel)), zero);
        return float4(_mm_cvtepi32_ps(_mm_unpacklo_epi16(words, zero))) * (1.0f / 255);
    }
    static float4 expand(const float4& color) { return color; }
    static uint32_t pack(const float4& value) {
        uint32_t texel = 0;
        for (int i = 0; i < 4; ++i)
            texel |= uint32_t(packByte(value[i])) << 8 * i;
        return texel;
    }
    static bool packExactly(const void* pixel, uint32_t* texel) {
        const __m128 steps =
            _mm_mul_ps(_mm_loadu_ps(static_cast<const float*>(pixel)), _mm_set1_ps(255));
        const __m128i words = _mm_packs_epi32(_mm_cvtps_epi32(steps), _mm_setzero_si128());
        *texel = static_cast<uint32_t>(_mm_cvtsi128_si32(_mm_packus_epi16(words, words)));
        const __m128 rest = _mm_sub_ps(steps, blendable(*texel) * 255);
        return _mm_movemask_ps(_mm_cmple_ps(_mm_andnot_ps(_mm_set1_ps(-0.0f), rest),
                                            _mm_set1_ps(kByteRounding))) == 15;
    }
    static uint32_t placeholder() { return 0xFFFFFFFF; } // white
    static bool isSuspicious(uint32_t) { return false; }
};

struct GreyFloatFormat {
    using Texel = float;
    using Blend = float;

    static float blendable(float f) { return f; }
    static float4 expand(float f) { return {f, f, f, 1}; }
    static float pack(const float4& value) { return value.x; }
    static bool packExactly(const void* pixel, float* texel) {
        std::memcpy(texel, pixel, sizeof *texel);
        return true;
    }
    static float placeholder() { return 0.5f; }
    static bool isSuspicious(float) { return false; }
};

struct ColorFloatFormat {
    using Texel = float4;
    using Blend = float4;

    static const float4& blendable(const float4& color) { return color; }
    static const float4& expand(const float4& color) { return color; }
    static const float4& pack(const float4& value) { return value; }
    static bool packExactly(const void* pixel, float4* texel) {
        std::memcpy(texel, pixel, sizeof *texel);
        return true;
    }
    static float4 placeholder() { return {0, 1, 0, 1}; } // a green that catches the eye
    static bool isSuspicious(const float4& color) {
        const __m128 magnitude = _mm_andnot_ps(_mm_set1_ps(-0.0f), color);
        return _mm_movemask_ps(_mm_cmpgt_ps(magnitude, _mm_set1_ps(1e10f))) != 0;
    }
};

using TextureTile2D1ub = TextureTile2DOf<GreyByteFormat>;
using TextureTile2D4ub = TextureTile2DOf<ColorByteFormat>;
using TextureTile2D1f = TextureTile2DOf<GreyFloatFormat>;
using TextureTile2D4f = TextureTile2DOf<ColorFloatFormat>;

} // namespace ZYN
