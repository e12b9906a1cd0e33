#include "zyn/backgrounds/EnvironmentMapBackground.h"

#include "zyn/ray/Ray.h"
#include "zyn/textures/TextureSampling.h"

namespace ZYN {

EnvironmentMapBackground::EnvironmentMapBackground() {
    addBoolParameter("Use Constant Color", &mbUseConstantColor);
    addFloatParameter("Background Color", &mBackgroundColor.x, 4, HINT_COLOR_RGBA);
    addRefParameter("Environment Map", &mpEnvironmentMap);
    addFloatParameter("EnvironmentTransform", &mEnvironmentTransform[0].x, 16, HINT_MATRIX4X4);
    addFloatParameter("DiffuseSphericalHarmonicMatrixRed", mHarmonics[0], 16);
    addFloatParameter("DiffuseSphericalHarmonicMatrixGreen", mHarmonics[1], 16);
    addFloatParameter("DiffuseSphericalHarmonicMatrixBlue", mHarmonics[2], 16);
    addFloatParameter("ColorAdd", &mColorOffset.x, 4, HINT_COLOR_RGBA);
}

ShadedColor EnvironmentMapBackground::shadeDirection(const Ray& ray) const {
    if (mbUseConstantColor || !mpEnvironmentMap) return mConstantColor;

    // The image is seen from outside, as if the ray came from it.
    const float4 unit = normalize(ray.mDirection, 1e-20f, ray.mDirection);
    const float2 uv = directionToTexCoord(normalize(mEnvironmentTransform * -unit));

    // Wide images use the level that is 2048 to 4095 texels wide.
    constexpr float kPixelFootprint = 1.0f / 1024;
    const int32_t level = mipLevelForFootprint(*mpEnvironmentMap, kPixelFootprint);
    const float4 texel =
        asTexture2D(*mpEnvironmentMap).fetchTexel(uv, level, WRAP_U_CLAMP_V) + mColorOffset;
    const float4 color = (texel * texel.w + mBackdropColor.mColor * (1 - texel.w)) * mfBrightness;
    return {{color.x, color.y, color.z, 0}, {1, 1, 1, 0}};
}

} // namespace ZYN
