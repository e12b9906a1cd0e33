#pragma once

#include "zyn/core/objects/Ref.h"
#include "zyn/textures/TextureSampling.h"

namespace ZYN {

// A material's image and its placement on the surface. Don't sample it without an image.
struct TextureMap {
    Ref<Texture> mpTexture;
    float2 mScale = {1, 1};
    float2 mOffset = {0, 0};

    explicit operator bool() const { return static_cast<bool>(mpTexture); }
    bool operator==(const TextureMap& other) const {
        return mpTexture == other.mpTexture && mScale.x == other.mScale.x &&
               mScale.y == other.mScale.y && mOffset.x == other.mOffset.x &&
               mOffset.y == other.mOffset.y;
    }

    float4 sample(float2 uv, float footprint, TEXEL_FILTER filter = FILTER_BILINEAR) const {
        return sampleTextureScaled(*mpTexture, uv, footprint, mScale, mOffset, filter);
    }
};

// Byte images may deliver their alpha as 0 to 255.
inline float texelAlpha(const float4& texel) { return texel.w > 1.1f ? texel.w / 255 : texel.w; }

// A texel blended over the material's plain colour. `w` is the fourth lane of the result.
inline float4 texelOver(const float4& texel, const float4& base, float w = 1) {
    const float alpha = texelAlpha(texel);
    const float4 color = base * (1 - alpha) + texel * alpha;
    return {color.x, color.y, color.z, w};
}

} // namespace ZYN
