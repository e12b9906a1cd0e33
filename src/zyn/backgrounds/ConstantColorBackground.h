#pragma once

#include "zyn/backgrounds/BackgroundShader.h"

namespace ZYN {

// The same colour in every direction.
class ConstantColorBackground final : public BackgroundShader {
    ZYN_ASSET_TYPE(ConstantColorBackground, BackgroundShader)

public:
    // "Background Color" is a second name for the same colour.
    ConstantColorBackground() {
        addFloatParameter("Background Color", &mBackgroundColor.x, 4, HINT_COLOR_RGBA);
    }

    ShadedColor shadeDirection(const Ray&) const override { return mConstantColor; }
    ShadedColor shadeReflection(const float4&, bool) const override { return mConstantColor; }
};

} // namespace ZYN
