// Changes a smooth surface's normal by the material's images, roughness and noise.
#include "zyn/lighting/MaterialBRDF.h"
#include "zyn/shaders/ImprovedNoise.h"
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
    const float2 uv = hit.texCoord();
    float4& bent = frame.mNormal;
    if (ray.getKind() == RAY_SEES) {
        if (maps && mNormalMap) {
            frame.mbPerturbed = true;
            bent = normalMapNormal(uv, bent, hit.mTangent, hit.mBinormal, frame.filter());
        }
        if (maps && mBumpMap) {
            frame.mbPerturbed = true;
            bent = bumpNormal(uv, bent, hit.mTangent, hit.mBinormal, back);
        }
        frame.mMeanNormal = bent;
        if (mRoughnessMap || mfRoughnessStrength != 0) {
            frame.mbPerturbed = true;
            frame.mfRoughness = getRoughness(uv);
            bent = jitterDirection(context, bent, hit.mTangent, frame.mfRoughness);
        }
    }
    if (mVolumeNoise.w > 0) bent = volumeNoiseNormal(hit.mPosition, bent);

    if (isBlack(bent) && bent.w == 0) bent = geometricNormal;
    return frame;
}

float4 QuillmereUberShader::normalMapNormal(float2 uv, const float4& normal, const float4& tangent,
                                            const float4& binormal, TEXEL_FILTER filter) const {
    const float4 texel = mNormalMap.sample(uv, 0, filter);
    const float4 n = (texel - float4(0.5f)) * 2;

    // White and black texels aren't directions, but places that were never painted.
    constexpr float kLongestNormal = 2.5f; // squared
    if (!(Dot3(n, n) < kLongestNormal)) return normal;
    return normalize(tangent * n.x + binormal * n.y + normal * n.z);
}

float4 QuillmereUberShader::bumpNormal(float2 uv, const float4& normal, const float4& tangent,
                                       const float4& binormal, bool negate) const {
    const float2 slope = bumpGradient(uv);
    const float height = mBumpMap.sample(uv, 0).w * mfBumpStrength * 2;
    const float4 bend = tangent * slope.x + binormal * slope.y;
    return normalize(normal + bend * (negate ? -height : height));
}

// The height difference over two texels, in the directions of u and v.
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

float QuillmereUberShader::getRoughness(float2 uv) const {
    if (!mRoughnessMap) return mfRoughnessStrength;
    const float4 texel = mRoughnessMap.sample(uv, 0);
    return (1 - texel.w) * mfRoughnessStrength + texel.x * texel.w;
}

// A longer normal would turn highlights into white specks.
float4 QuillmereUberShader::volumeNoiseNormal(const float4& point, const float4& normal) const {
    constexpr int kOctaves = 3;
    const auto [divisorGrowth, lacunarity, scale, strength] = mVolumeNoise;
    const float4 place = mWorldToUnitBox * point * scale;
    const float4 otherPlace = place + float4(0.7f, 0.7f, 0.7f, 0);
    const QelNoisePermutation& order = QelNoisePermutation::published();
    const double x = fractalNoise(order, place, divisorGrowth, lacunarity, kOctaves);
    const double y = fractalNoise(order, otherPlace, divisorGrowth, lacunarity, kOctaves);
    const float4 bend(static_cast<float>(x) - 0.5f, static_cast<float>(y) - 0.5f, 0, 0);
    return normalize(normal + bend * strength);
}

} // namespace ZYN
