#include "zyn/ray/ShadedColor.h"

namespace ZYN {

ShadedColor ShadedColor::over(const ShadedColor& front, const ShadedColor& back) {
    if (front.isOpaque() || back.isTransparent()) return front;
    if (front.isTransparent()) return back;

    const bool dispersive = front.mbDispersive || back.mbDispersive;
    const float4 throughFront = float4(1.0f) - front.mOpacity;
    float4 color;
    if (back.isOpaque()) {
        color = front.mColor * front.mOpacity + back.mColor * throughFront;
        color.w = 0;
        return {color, {1, 1, 1, 0}, dispersive};
    }

    const float4 backShare = back.mOpacity * throughFront;
    float4 opacity = front.mOpacity + backShare;
    opacity.w = 0;
    const float4 sum = front.mColor * front.mOpacity + back.mColor * backShare;
    if (opacity.x > 0 && opacity.y > 0 && opacity.z > 0) {
        color = sum * reciprocal(float4(opacity.x, opacity.y, opacity.z, 1));
    } else {
        for (int i = 0; i < 3; ++i)
            color[i] = opacity[i] > 0 ? sum[i] / opacity[i] : 0;
    }
    color.w = 0;
    return {color, opacity, dispersive};
}

float4 overRGBA(const float4& front, const float4& back) {
    if (front.w == 1 || back.w == 0) return front;
    if (front.w == 0) return back;

    const float backShare = (1 - front.w) * back.w;
    const float alpha = back.w == 1 ? 1 : front.w + backShare;
    float4 color = (front * front.w + back * backShare) / float4(alpha);
    color.w = alpha;
    return color;
}

float4 tintedFilter(const float4& color, float share) {
    const float4 white(1.0f);
    const float4 tint = color + (white - color) * (1 - color.w);
    float4 filter = tint + (white - tint) * (1 - share);
    filter.w = 1 - color.w * share;
    return filter;
}

} // namespace ZYN
