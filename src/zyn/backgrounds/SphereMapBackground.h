#pragma once

#include <optional>

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/backgrounds/PreparedEnvironment.h"
#include "zyn/math/Matrix4.h"

namespace ZYN {

// The surroundings as an image: the background, what reflections show of it, and light that is
// sampled where the image is bright.
// The image is a latitude-longitude map, or depending on a parameter a photograph of a mirror ball,
// a light probe, or a plain picture that is fixed to the screen.
class SphereMapBackground final : public BackgroundShader {
    ZYN_ASSET_TYPE(SphereMapBackground, BackgroundShader)

public:
    // From the scene, where z is up, into the map, whose first row is the lowest: clients deliver
    // their images bottom up.
    static constexpr Matrix4 kDefaultTransform = {
        {{-1, 0, 0, 0}, {0, 0, -1, 0}, {0, -1, 0, 0}, {0, 0, 0, 1}}};

    SphereMapBackground();
    ~SphereMapBackground() override;

    bool supportsImportanceSampling() const override;
    bool isConstant() const override { return mbUseConstantColor || !mpEnvironmentMap; }
    bool useConstantColor() const override { return mbUseConstantColor; }
    void prepare() override; // binds a map that was repainted as if it were new

    ShadedColor shadeDirection(const Ray& ray) const override;
    ShadedColor shadeReflection(const float4& direction, bool unscaled) const override;
    ShadedColor getDiffuseColor(const float4& normal) const override;

    DrawnDirection sampleDiffuse(float u, float v, const float4& normal) const override;
    DrawnDirection samplePhong(float u, float v, const float4& axis, float exponent) const override;
    DrawnDirection sampleRadiance(float u, float v, const float4& normal) const override;
    DrawnDirection sampleMaterial(float u, float v, const float4& normal, const float4& axis,
                                  float exponent, float diffuse, float specular) const override;

    // Computes the light on diffuse surfaces from the map; none without a map. Between renders
    // only.
    void deriveSphericalHarmonics();

    // Binding a new map takes a while: this builds all derived data unless another background has
    // the same map. Throws std::bad_alloc without memory.
    void parameterChanged(int index) override;

private:
    void registerParameters();
    void bindEnvironmentMap();

    bool isPicture() const { return mbRegularImage && !mbMirrorBall; }
    bool showsImage() const { return !mbUseConstantColor && mpBoundMap; }
    float2 latLongTexCoord(const float4& direction) const;
    float2 mirrorBallTexCoord(const float4& direction) const;
    const Texture& mapForView(const Ray& ray) const;
    ShadedColor shadeTexel(const float4& texel, bool unscaled) const;

    // The direction in the scene for a point drawn on the map. Points with a density below
    // `smallestDensity` don't count.
    DrawnDirection towards(const TiledEnvTexture2DSampler::Sample& sample, float smallestDensity,
                           float scale) const;

    static constexpr int kMultiMaps = 256;

    Ref<Texture> mpEnvironmentMap;
    Ref<Texture> mpBoundMap;             // what is shown, and what mpPrepared was made from
    uint32_t mnBoundStamp = 0;           // and when that was last changed
    Ref<PreparedEnvironment> mpPrepared; // null without a light, or when the map can't be read
    Matrix4 mEnvironmentTransform = kDefaultTransform; // from the scene into the map
    Matrix4 mInverseTransform = kDefaultTransform;
    float4 mColorOffset = float4(0.0f); // added to all texels
    bool mbMirrorBall = false;
    bool mbLightProbe = false; // a mirror ball that was unrolled: the rim shows what lies behind
    std::optional<SphericalHarmonics9> mDiffuseLight; // once a map or matrices gave some
    bool mbRegularImage = false;
    float2 mCornerUVs[4] = {{0, 1}, {0, 0}, {1, 0}, {1, 1}};
    Ref<Texture> mpMultiMaps[kMultiMaps]; // one for each view of a multi-view camera
    int32_t mnMultiMapCount = 0;          // for the client's own use
    float4 mImageTint = {1, 1, 1, 1};     // where the image is seen, in itself or in mirrors
};

} // namespace ZYN
