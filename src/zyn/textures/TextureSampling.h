// Reads textures the way shaders and backgrounds ask for them. Render threads call all of this at
// the same time.
//
// The functions take the base class since that is what parameters hold. A footprint is the width of
// a ray's cone in texture coordinates, where 1 is the whole image.
#pragma once

#include "zyn/math/Matrix4.h"
#include "zyn/textures/Texture2D.h"

namespace ZYN {

// The one way from a parameter's texture to its size: every texture of the library is an image.
inline const Texture2D& asTexture2D(const Texture& texture) {
    return static_cast<const Texture2D&>(texture);
}

// Where a map's scale and offset put a texture coordinate.
inline float2 scaledTexCoord(float2 uv, float2 scale, float2 offset) { return uv * scale + offset; }

// The level whose texels are about half as wide as the footprint: 0 up to three texels, 1 from four
// texels on, and one more with each doubling.
int32_t mipLevelForFootprint(const Texture& texture, float footprint);

// The same for a map that has a scale.
inline int32_t selectMipLevel(const Texture& texture, float footprint, float2 scale) {
    return mipLevelForFootprint(texture, (scale.x + scale.y) * footprint * 0.5f);
}

// The texel at a coordinate; the image repeats outside 0 to 1. An image that was never given a size
// reads (0, 0, 0, 0).
float4 sampleTextureLevel(const Texture& texture, float2 uv, int32_t level,
                          TEXEL_FILTER filter = FILTER_BILINEAR);

float4 sampleTextureFootprint(const Texture& texture, float2 uv, float footprint,
                              TEXEL_FILTER filter = FILTER_BILINEAR);

// The same for a map that has a scale and an offset.
float4 sampleTextureLevelScaled(const Texture& texture, float2 uv, float2 scale, float2 offset,
                                int32_t level, TEXEL_FILTER filter = FILTER_BILINEAR);
float4 sampleTextureScaled(const Texture& texture, float2 uv, float footprint, float2 scale,
                           float2 offset, TEXEL_FILTER filter = FILTER_BILINEAR);

// Where a direction of any length lies in a latitude-longitude image: u runs around the y axis, v
// from its top (0) to its bottom. A direction without length is reported and gives (0, 0).
float2 directionToTexCoord(const float4& direction);

// What a latitude-longitude image shows in a direction, which `transform` turns first.
float4 lookupEnvironment(const Texture& texture, const Matrix4& transform, float2 scale,
                         float2 offset, const float4& direction, float footprint,
                         const float4& color, TEXEL_FILTER filter = FILTER_BILINEAR);

} // namespace ZYN
