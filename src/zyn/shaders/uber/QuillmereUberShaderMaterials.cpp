// Evaluates the material's colours and images at a point.
#include <algorithm>
#include <array>
#include <cstring>

#include "zyn/shaders/QuillmereFaceIDShader.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace ZYN {
namespace {

// The Phong exponents for a shininess image, from 2 for black to 128 for red values of 0.6 and
// above.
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

float4 QuillmereUberShader::sampleModulatedColor(const TextureMap& map, bool blend,
                                                 const float4& base, float2 uv, float footprint,
                                                 TEXEL_FILTER filter) {
    const float4 texel = map.sample(uv, footprint, filter);
    return blend ? texelOver(texel, base) : float4(texel.x, texel.y, texel.z, 1);
}

float4 QuillmereUberShader::sampleDiffuse(float2 uv, float footprint, TEXEL_FILTER filter) const {
    // If the image is the opacity too, its alpha cuts it out instead of blending it.
    const bool blend = mOpacityMap.mpTexture != mDiffuseMap.mpTexture;
    return sampleModulatedColor(mDiffuseMap, blend, mDiffuse, uv, footprint, filter);
}

float4 QuillmereUberShader::sampleSpecular(float2 uv, float footprint, TEXEL_FILTER filter) const {
    return sampleModulatedColor(mSpecularMap, true, mSpecular, uv, footprint, filter);
}

float4 QuillmereUberShader::sampleEmissive(float2 uv, float footprint, TEXEL_FILTER filter) const {
    return sampleModulatedColor(mEmissiveMap, true, mEmissive, uv, footprint, filter);
}

float4 QuillmereUberShader::sampleReflection(float2 uv, float footprint,
                                             TEXEL_FILTER filter) const {
    return texelOver(mReflectionMap.sample(uv, footprint, filter), mReflection, 0);
}

float4 QuillmereUberShader::sampleOpacity(float2 uv, float footprint, TEXEL_FILTER filter) const {
    const float4 texel = mOpacityMap.sample(uv, footprint, filter);
    const float4 plain = float4(1 - mTransparency.x, 1 - mTransparency.y, 1 - mTransparency.z, 0);
    if (!isFinite4(texel)) return plain; // as if nothing was painted there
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

ShadedColor QuillmereUberShader::tintRepairType(const ShadedColor& color,
                                                const HitAttributes& hit) const {
    if (!mbIncludeFaceRepairType) return color;
    ShadedColor tinted(tintRepairTypeRGBA(color.mColor, hit), float4(0.0f));
    tinted.mColor.w = 0;
    tinted.setOpacity(color.meanOpacity());
    return tinted;
}

float4 QuillmereUberShader::tintRepairTypeRGBA(const float4& color,
                                               const HitAttributes& hit) const {
    if (!mbIncludeFaceRepairType) return color;
    const ShadedColor repair = getRepairTypeColor(hit);
    const float share = std::fabs(repair.meanOpacity());
    const float4 mixed = color * (1 - share) + repair.mColor * share;
    return {mixed.x, mixed.y, mixed.z, color.w};
}

} // namespace ZYN
