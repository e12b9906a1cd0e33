// What the material's colours and images say about a point.
#include <algorithm>
#include <array>
#include <cstring>

#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace ZYN {
namespace {

// The Phong exponents that a shininess image stands for, from 2 for black to 128 for red values
// from 0.6 on.
const std::array<float, 4096> kShininess = [] {
    std::array<float, 4096> exponents;
    for (size_t i = 0; i < exponents.size(); ++i)
        exponents[i] = std::min(static_cast<float>(2 * std::exp2(10.0 * i / 4096)), 128.0f);
    return exponents;
}();

float shininessOf(float red) {
    const float index = red * 4095;
    if (!(index > 0)) return kShininess.front();
    return kShininess[static_cast<size_t>(std::min(index, 4095.0f))];
}

} // namespace

bool QuillmereUberShader::isTransparent() const {
    return mTransparency.x > 0 || mTransparency.y > 0 || mTransparency.z != 0 || mOpacityMap;
}

bool QuillmereUberShader::isEmissive() const {
    return mEmissiveMap || mEmissive.x > 0 || mEmissive.y > 0 || mEmissive.z > 0;
}

float4 QuillmereUberShader::getEmission(float2 uv, float footprint, const HitAttributes&,
                                        RenderContext&) const {
    return mEmissiveMap ? sampleEmissive(uv, footprint, FILTER_BILINEAR) : mEmissive;
}

float4 QuillmereUberShader::getUnlitColor(float2 uv, float footprint) const {
    const float4 texel = sampleTextureFootprint(*mpUnlitDiffuseTexture, uv, footprint);
    return mbBlendUnlitWithBaseValue ? texelOver(texel, mDiffuse) : texel;
}

float4 QuillmereUberShader::getOpacity(float2 uv, float footprint) const {
    const float4 plain = float4(1.0f) - mTransparency;
    if (!mOpacityMap) return {plain.x, plain.y, plain.z, plain.z};
    return clamp4(sampleOpacity(uv, footprint, FILTER_BILINEAR), float4(0.0f), float4(1.0f));
}

float4 QuillmereUberShader::sampleDiffuse(float2 uv, float footprint, TEXEL_FILTER filter) const {
    const float4 texel = mDiffuseMap.sample(uv, footprint, filter);
    // An image that is the opacity too is cut out by its alpha, not blended with it.
    if (mOpacityMap.mpTexture == mDiffuseMap.mpTexture) return {texel.x, texel.y, texel.z, 1};
    return texelOver(texel, mDiffuse);
}

float4 QuillmereUberShader::sampleSpecular(float2 uv, float footprint, TEXEL_FILTER filter) const {
    return texelOver(mSpecularMap.sample(uv, footprint, filter), mSpecular);
}

float4 QuillmereUberShader::sampleEmissive(float2 uv, float footprint, TEXEL_FILTER filter) const {
    return texelOver(mEmissiveMap.sample(uv, footprint, filter), mEmissive);
}

float4 QuillmereUberShader::sampleReflection(float2 uv, float footprint,
                                             TEXEL_FILTER filter) const {
    return texelOver(mReflectionMap.sample(uv, footprint, filter), mReflection, 0);
}

float4 QuillmereUberShader::sampleOpacity(float2 uv, float footprint, TEXEL_FILTER filter) const {
    const float4 texel = mOpacityMap.sample(uv, footprint, filter);
    const float4 plain = float4(1 - mTransparency.x, 1 - mTransparency.y, 1 - mTransparency.z, 0);
    if (mOpacityMap.mpTexture == mDiffuseMap.mpTexture) return plain * texel.w;

    const float brightest = std::max({texel.x, texel.y, texel.z, 0.0f});
    return texelOver({brightest, brightest, brightest, texel.w}, plain, 0);
}

float QuillmereUberShader::sampleShininess(float2 uv, float footprint, TEXEL_FILTER filter) const {
    return shininessOf(mShininessMap.sample(uv, footprint, filter).x);
}

ShadedColor QuillmereUberShader::getRepairTypeColor(const HitAttributes& hit) const {
    const void* stored = hit.getFaceAttribute(FACE_ID);
    if (!stored) return {};
    uint32_t type;
    std::memcpy(&type, stored, sizeof type);
    return type < std::size(mRepairTypeColors) ? ShadedColor::fromRGBA(mRepairTypeColors[type])
                                               : ShadedColor();
}

} // namespace ZYN
