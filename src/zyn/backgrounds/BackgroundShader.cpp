#include "zyn/backgrounds/BackgroundShader.h"

namespace ZYN {

BackgroundShader::BackgroundShader() {
    addFloatParameter("Brightness", &mfBrightness);
    addFloatParameter("Background Color", &mBackgroundColor.x, 4, HINT_COLOR_RGBA);
    BackgroundShader::parameterChanged(0);
}

void BackgroundShader::setTint(const ShadedColor& tint) {
    mTint = tint;
    parameterChanged(0);
}

void BackgroundShader::parameterChanged(int) {
    mBackdropColor.setFromRGBA(mBackgroundColor);
    mConstantColor = mBackdropColor;
    mConstantColor.mColor *= mTint.mColor * mfBrightness; // the tint's opacity doesn't count
}

} // namespace ZYN
