#include "zyn/textures/Texture2DFormats.h"

#include <algorithm>
#include <cstring>

#include "zyn/textures/TextureCache.h"

namespace ZYN {

// What texels read as that can't be had.
template <class Format>
static float4 Placeholder() {
    return Format::expand(Format::blendable(Format::placeholder()));
}

static constexpr int32_t kNoPool = -1;

Texture2D1ub::Texture2D1ub() : Texture2D(POOL_1UB, kNoPool, Placeholder<GreyByteFormat>()) {}
Texture2D2ub::Texture2D2ub() : Texture2D(POOL_2UB, kNoPool, Placeholder<GreyByteFormat>()) {}
Texture2D4ub::Texture2D4ub() : Texture2D(POOL_4UB, kNoPool, Placeholder<ColorByteFormat>()) {}
Texture2D1f::Texture2D1f() : Texture2D(POOL_1F, POOL_1UB, Placeholder<GreyFloatFormat>()) {}
Texture2D2f::Texture2D2f() : Texture2D(POOL_2F, POOL_2UB, Placeholder<GreyFloatFormat>()) {}
Texture2D4f::Texture2D4f() : Texture2D(POOL_4F, POOL_4UB, Placeholder<ColorFloatFormat>()) {}

static void SetPixel(float out[4], float r, float g, float b, float a) {
    const float values[] = {r, g, b, a};
    std::copy_n(values, 4, out);
}

static float ByteChannel(const void* pixel, int channel) {
    return static_cast<const uint8_t*>(pixel)[channel] * (1.0f / 255);
}

// Client pixels needn't be aligned.
static float FloatChannel(const void* pixel, int channel) {
    float value;
    std::memcpy(&value, static_cast<const char*>(pixel) + channel * sizeof value, sizeof value);
    return value;
}

void Texture2D1ub::convertPixel(const void* pixel, float out[4]) const {
    const float grey = ByteChannel(pixel, 0);
    SetPixel(out, grey, grey, grey, 1);
}

void Texture2D2ub::convertPixel(const void* pixel, float out[4]) const {
    SetPixel(out, ByteChannel(pixel, 0), ByteChannel(pixel, 1), 0, 1);
}

void Texture2D4ub::convertPixel(const void* pixel, float out[4]) const {
    for (int i = 0; i < 4; ++i)
        out[i] = ByteChannel(pixel, i);
}

void Texture2D1f::convertPixel(const void* pixel, float out[4]) const {
    const float grey = FloatChannel(pixel, 0);
    SetPixel(out, grey, grey, grey, 1);
}

void Texture2D2f::convertPixel(const void* pixel, float out[4]) const {
    SetPixel(out, FloatChannel(pixel, 0), FloatChannel(pixel, 1), 0, 0);
}

void Texture2D4f::convertPixel(const void* pixel, float out[4]) const {
    for (int i = 0; i < 4; ++i)
        out[i] = FloatChannel(pixel, i);
}

} // namespace ZYN
