/*
 * Turns a texture coordinate or a direction into a single fetchTexel() call on the image. A
 * footprint is first converted to a mip level, by the image's width alone. The plain and scaled
 * lookups all end in sampleTextureLevel(), which repeats the image both ways, while
 * lookupEnvironment() fetches by itself.
 */
#include "zyn/textures/TextureSampling.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "zyn/core/Trace.h"
#include "zyn/math/HalfTurns.h"

namespace ZYN {

int32_t mipLevelForFootprint(const Texture& texture, float footprint) {
    const Texture2D& image = asTexture2D(texture);
    // A map with a negative scale is mirrored, not coarser.
    const float texels = std::fabs(static_cast<float>(image.getWidth()) * footprint);
    constexpr float kTooMany = 4294967296.0f;
    // Written so that NaN fails it too and gets level 0; the upper bound keeps the conversion to
    // uint32_t defined.
    if (!(texels >= 4 && texels < kTooMany)) return 0;
    // 20 texels have a bit width of 5, which gives level 3, where a texel spans 8 of the finest.
    const int32_t level = std::bit_width(static_cast<uint32_t>(texels)) - 2;
    return std::max(0, std::min(level, image.getMipLevelCount() - 1));
}

float4 sampleTextureLevel(const Texture& texture, float2 uv, int32_t level, TEXEL_FILTER filter) {
    const Texture2D& image = asTexture2D(texture);
    if (image.getWidth() < 1 || image.getHeight() < 1) return float4(0.0f);
    return image.fetchTexel(uv, level, WRAP_UV, filter);
}

float4 sampleTextureFootprint(const Texture& texture, float2 uv, float footprint,
                              TEXEL_FILTER filter) {
    return sampleTextureLevel(texture, uv, mipLevelForFootprint(texture, footprint), filter);
}

float4 sampleTextureLevelScaled(const Texture& texture, float2 uv, float2 scale, float2 offset,
                                int32_t level, TEXEL_FILTER filter) {
    return sampleTextureLevel(texture, scaledTexCoord(uv, scale, offset), level, filter);
}

float4 sampleTextureScaled(const Texture& texture, float2 uv, float footprint, float2 scale,
                           float2 offset, TEXEL_FILTER filter) {
    // The footprint grows by the mean of both scales: 2 and 4 turn 0.01 into 0.03.
    return sampleTextureLevelScaled(texture, uv, scale, offset,
                                    selectMipLevel(texture, footprint, scale), filter);
}

float2 directionToTexCoord(const float4& direction) {
    constexpr float kSmallestSquare = 1e-11f;
    constexpr float kLow = 1e-6f, kHigh = 0.999999f; // keeps blends off the image's edges

    const float square = Dot4(direction, direction);
    // The limit applies to the squared length, so lengths below about 3.2e-6 are refused.
    if (!ZYN_QEL_ASSERT(square >= kSmallestSquare, "The direction has no length")) return {0, 0};

    const auto [x, y, z, w] = direction;
    // Near the y axis the angle around it means nothing, so u is fixed and the sign of y picks top
    // or bottom.
    if (y * y >= kHigh * kHigh * square) return {kLow, y < 0 ? kHigh : kLow};

    // Two angles at once: around the y axis, and from its upper end.
    const float fromAxis = std::sqrt(x * x + z * z + w * w);
    const float4 angles = angleInHalfTurns(_mm_setr_ps(x, fromAxis, 0, 0), _mm_setr_ps(z, y, 0, 0));
    // With x and z both zero, only w can have brought the direction past the test above.
    const float u = x == 0 && z == 0 ? 0 : std::clamp(angles.x * 0.5f + 0.5f, kLow, kHigh);
    return {u, std::clamp(angles.y, kLow, kHigh)};
}

float4 lookupEnvironment(const Texture& texture, const Matrix4& transform, float2 scale,
                         float2 offset, const float4& direction, float footprint,
                         const float4& color, TEXEL_FILTER filter) {
    const Texture2D& image = asTexture2D(texture);
    // Checked here again because this lookup bypasses sampleTextureLevel(): v has to stop at the
    // top and bottom, not wrap.
    if (image.getWidth() < 1 || image.getHeight() < 1) return float4(0.0f);
    const float2 uv = directionToTexCoord(transform * direction);
    return image.fetchTexel(scaledTexCoord(uv, scale, offset),
                            selectMipLevel(texture, footprint, scale), WRAP_U_CLAMP_V, filter) *
           color;
}

} // namespace ZYN
