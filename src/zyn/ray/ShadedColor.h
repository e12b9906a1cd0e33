#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

// Whether red, green and blue are all 0. Ignores alpha.
inline bool isBlack(const float4& color) { return color.x == 0 && color.y == 0 && color.z == 0; }

// The look of one sample of a surface, a background or a whole path. The colour isn't
// premultiplied, and each channel has its own opacity; the fourth lanes are 0.
struct ShadedColor {
    float4 mColor = float4(0.0f);
    float4 mOpacity = float4(0.0f);
    bool mbDispersive = false; // the sample passed a surface that splits the light's colours

    ShadedColor() = default;
    ShadedColor(const float4& color, const float4& opacity, bool dispersive = false)
        : mColor(color), mOpacity(opacity), mbDispersive(dispersive) {}
    ShadedColor(float r, float g, float b, float opacityR, float opacityG, float opacityB)
        : mColor(r, g, b, 0), mOpacity(opacityR, opacityG, opacityB, 0) {}

    // One alpha for all three channels.
    static ShadedColor fromRGBA(const float4& rgba) {
        return {{rgba.x, rgba.y, rgba.z, 0}, {rgba.w, rgba.w, rgba.w, 0}};
    }
    void setFromRGBA(const float4& rgba) { *this = fromRGBA(rgba); }
    void setOpacity(float alpha) { mOpacity = {alpha, alpha, alpha, 0}; }

    // The colour with the mean opacity as its alpha.
    float4 toRGBA() const { return {mColor.x, mColor.y, mColor.z, meanOpacity()}; }

    float meanOpacity() const { return (mOpacity.x + mOpacity.y + mOpacity.z) / 3; }
    float4 transmission() const { return {1 - mOpacity.x, 1 - mOpacity.y, 1 - mOpacity.z, 0}; }

    // The light that passes a surface whose effect is scaled by `share`; w = 1.
    float4 shadowFilter(float share) const {
        const float4 filter = float4(1.0f) - mOpacity * share;
        return {filter.x, filter.y, filter.z, 1};
    }

    // Exact tests: false for NaN.
    bool isTransparent() const { return isBlack(mOpacity); }
    bool isOpaque() const { return mOpacity.x == 1 && mOpacity.y == 1 && mOpacity.z == 1; }

    // `front` laid over `back`.
    static ShadedColor over(const ShadedColor& front, const ShadedColor& back);
};

// The same for plain colours with alpha in the fourth lane.
float4 overRGBA(const float4& front, const float4& back);

// The light that passes stained glass whose effect is scaled by `share`: the more opaque the
// colour, the stronger the tint. w is the light that its alpha lets through.
float4 tintedFilter(const float4& color, float share);

} // namespace ZYN
