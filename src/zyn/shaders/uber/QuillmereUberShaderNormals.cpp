// The normal that a material's images, roughness and noise make of a smooth surface.
#include "zyn/shaders/ImprovedNoise.h"
#include "zyn/shaders/MaterialBRDF.h"
#include "zyn/shaders/uber/Jitter.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace ZYN {

ShadingFrame QuillmereUberShader::computeShadingFrame(const Ray& ray, const HitAttributes& hit,
                                                      RenderContext& context, bool maps,
                                                      bool flat) const {
    const float4 view = ray.viewVector();
    const bool back = Dot4(view, hit.mGeometricNormal) < 0;
    const float4 geometricNormal = back ? -hit.mGeometricNormal : hit.mGeometricNormal;
    const float4 smoothNormal = back ? -hit.mNormal : hit.mNormal;
    const float4 normal = flat ? geometricNormal : smoothNormal;

    ShadingFrame frame = {{hit.mPosition, normal, geometricNormal, view, ray, hit, context, back},
                          normal};
    if (ray.getKind() == RAY_SEES) {
        if (maps && mNormalMap) applyNormalMap(&frame);
        if (maps && mBumpMap) applyBumpMap(&frame);
        if (mRoughnessMap || mfRoughnessStrength != 0) applyRoughness(&frame);
    }
    if (mVolumeNoise.w > 0) applyVolumeNoise(&frame);

    const float4& bent = frame.mNormal;
    if (isBlack(bent) && bent.w == 0) frame.mNormal = geometricNormal;
    return frame;
}

void QuillmereUberShader::applyNormalMap(ShadingFrame* frame) const {
    frame->mbNormalMapped = true;
    const float4 texel = mNormalMap.sample(frame->mHit.texCoord(), 0, FILTER_NEAREST);
    const float4 n = (texel - float4(0.5f)) * 2;

    // White and black texels are no directions, but the places where nobody painted.
    constexpr float kLongestNormal = 2.5f; // squared
    if (!(Dot3(n, n) < kLongestNormal)) return;
    frame->mNormal =
        normalize(frame->mHit.mTangent * n.x + frame->mHit.mBinormal * n.y + frame->mNormal * n.z);
}

void QuillmereUberShader::applyBumpMap(ShadingFrame* frame) const {
    frame->mbPerturbed = true;
    const float2 slope = bumpGradient(frame->mHit.texCoord());
    const float height = mBumpMap.sample(frame->mHit.texCoord(), 0).w * mfBumpStrength * 2;
    const float4 bend = frame->mHit.mTangent * slope.x + frame->mHit.mBinormal * slope.y;
    frame->mNormal = normalize(frame->mNormal + bend * (frame->mbBackfacing ? -height : height));
}

// How much the height falls over two texels, in the directions of u and v.
float2 QuillmereUberShader::bumpGradient(float2 uv) const {
    constexpr float kSmallestScale = 1e-22f;
    const float2 scale = mBumpMap.mScale;
    if (std::fabs(scale.x) < kSmallestScale || std::fabs(scale.y) < kSmallestScale) return {0, 0};

    const Texture2D& texture = asTexture2D(*mBumpMap.mpTexture);
    const float stepU = 1 / (static_cast<float>(texture.getWidth()) * scale.x);
    const float stepV = 1 / (static_cast<float>(texture.getHeight()) * scale.y);
    const auto height = [&](float u, float v) { return mBumpMap.sample({u, v}, 0).x; };
    return {height(uv.x - stepU, uv.y) - height(uv.x + stepU, uv.y),
            height(uv.x, uv.y - stepV) - height(uv.x, uv.y + stepV)};
}

void QuillmereUberShader::applyRoughness(ShadingFrame* frame) const {
    frame->mbPerturbed = true;
    float roughness = mfRoughnessStrength;
    if (mRoughnessMap) {
        const float4 texel = mRoughnessMap.sample(frame->mHit.texCoord(), 0);
        roughness = (1 - texel.w) * roughness + texel.x * texel.w;
    }
    frame->mNormal =
        jitterDirection(frame->mContext, frame->mNormal, frame->mHit.mTangent, roughness);
}

// The result isn't brought back to unit length: strong noise also makes the surface brighter and
// darker.
void QuillmereUberShader::applyVolumeNoise(ShadingFrame* frame) const {
    constexpr int kOctaves = 3;
    const auto [divisorGrowth, lacunarity, scale, strength] = mVolumeNoise;
    const float4 place = transform(frame->mHit.mPosition, mWorldToUnitBox) * scale;
    const float4 otherPlace = place + float4(0.7f, 0.7f, 0.7f, 0);
    const double x = fractalNoise(place, divisorGrowth, lacunarity, kOctaves);
    const double y = fractalNoise(otherPlace, divisorGrowth, lacunarity, kOctaves);
    frame->mNormal.x += (static_cast<float>(x) - 0.5f) * strength;
    frame->mNormal.y += (static_cast<float>(y) - 0.5f) * strength;
}

} // namespace ZYN
