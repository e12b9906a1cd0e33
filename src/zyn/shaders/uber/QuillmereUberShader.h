#pragma once

#include <cmath>

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/shaders/BaseRayTracingShader.h"
#include "zyn/shaders/uber/ShadingFrame.h"
#include "zyn/shaders/uber/TextureMap.h"

namespace ZYN {

class PhongBRDF;
struct ShadowOrigin;

// The material of all models: Phong lighting with eleven images, reflection, refraction, light from
// other surfaces, and the host's display modes for faces. The record's parent is Shader, so this
// isn't a ray-tracing shader to clients.
//
// One source file for each concern: QuillmereUberShader.cpp has the parameters, ...Surface.cpp gets
// from a hit to a colour, ...Materials.cpp reads the images, ...Normals.cpp bends the normals,
// ...ShadowCatcher.cpp is the invisible ground, and ...Reflection.cpp and ...Transmission.cpp trace
// the rays that continue from the surface.
class QuillmereUberShader final : public BaseRayTracingShader {
    ZYN_ASSET_TYPE(QuillmereUberShader, Shader)

public:
    QuillmereUberShader();

    ShadedColor shade(const Ray& ray, const HitAttributes& hit,
                      RenderContext& context) const override;
    float4 getEmission(float2 uv, float footprint, const HitAttributes& hit,
                       RenderContext& context) const override;
    uint32_t getRequiredAttributes() const override {
        return VERTEX_NORMAL | VERTEX_TANGENT | VERTEX_BINORMAL | VERTEX_TEXCOORD0;
    }
    bool isTransparent() const override;
    bool isEmissive() const override;
    bool isOneSided() const override { return mbOneSided; }
    float4 getEmissiveColor() const override { return mEmissive; }
    uint32_t getEmissionStamp() const override;

    // Updates all values derived from the parameters, whichever was written.
    void parameterChanged(int index) override;

    // The steps of shade.

    // The hit facing the viewer, with the normal changed by the material's images, roughness and
    // noise. Without `maps` it ignores the normal and bump maps; `flat` starts from the face's
    // normal.
    ShadingFrame computeShadingFrame(const Ray& ray, const HitAttributes& hit,
                                     RenderContext& context, bool maps, bool flat) const;

    // A surface that only shows shadows and reflections, over what is behind it. The alpha is its
    // coverage.
    float4 shadeShadowCatcher(const Ray& ray, const HitAttributes& hit,
                              RenderContext& context) const;

    // The light from other surfaces, with one ray for each lobe of the BRDF. The flags are for the
    // gathers of the render context.
    float4Result addInterreflection(const ShadingFrame& frame, const PhongBRDF& brdf,
                                    bool skipDiffuseTest = false,
                                    bool skipGlossyTest = false) const;

    // The reflection, weighted by the reflectivity. `origin` is the start of rays that leave the
    // surface at a low angle, which the lights use too. With `weightOnly` it is what a traced
    // ray hits, if anything, with the reflectivity as alpha.
    float4Result addReflection(const ShadingFrame& frame, ShadowOrigin* origin,
                               bool weightOnly) const;

    // Blends the surface over what is visible through it. `opacity` is the material's, per channel.
    ShadedColor addTransmission(const ShadedColor& surface, const ShadingFrame& frame,
                                bool transparent, const float4& opacity) const;

    // The surface behind the smoke and fog that the ray crossed on its way to the hit.
    ShadedColor shadeVolumes(const ShadedColor& surface, const Ray& ray, const HitAttributes& hit,
                             RenderContext& context) const;

    // The refracted colour behind the surface, with its mean opacity as alpha, and the mirror image
    // over it. Callers stop at kMaxTransmissions.
    float4 traceTransmission(const ShadingFrame& frame) const;
    static constexpr uint32_t kMaxTransmissions = 7;

    // The material at a point. Functions named `sample...` need their texture.

    float4 getUnlitColor(float2 uv, float footprint) const; // needs "UnlitDiffuseTexture"
    float4 getOpacity(float2 uv, float footprint) const;    // for each channel

    float4 sampleDiffuse(float2 uv, float footprint, TEXEL_FILTER filter) const;
    float4 sampleSpecular(float2 uv, float footprint, TEXEL_FILTER filter) const;
    float4 sampleEmissive(float2 uv, float footprint, TEXEL_FILTER filter) const;
    float4 sampleReflection(float2 uv, float footprint, TEXEL_FILTER filter) const; // w = 0
    float4 sampleOpacity(float2 uv, float footprint, TEXEL_FILTER filter) const;    // w = 0
    float sampleShininess(float2 uv, float footprint, TEXEL_FILTER filter) const;

    // An image, unchanged or blended over a plain colour by its alpha; w = 1.
    static float4 sampleModulatedColor(const TextureMap& map, bool blend, const float4& base,
                                       float2 uv, float footprint, TEXEL_FILTER filter);

    // The material's effect on a normal. The normal and bump maps must exist; `negate` is set for a
    // surface seen from behind.
    float4 normalMapNormal(float2 uv, const float4& normal, const float4& tangent,
                           const float4& binormal, TEXEL_FILTER filter) const;
    float4 bumpNormal(float2 uv, const float4& normal, const float4& tangent,
                      const float4& binormal, bool negate) const;
    float2 bumpGradient(float2 uv) const;
    float getRoughness(float2 uv) const;
    float4 volumeNoiseNormal(const float4& point, const float4& normal) const;

    // "EnvironmentTexture" in a direction, times a colour.
    float4 lookupEnvironment(const float4& direction, float footprint, const float4& color,
                             TEXEL_FILTER filter) const;

    // The host's marking for the face's kind of mesh repair; transparent if there is none. The
    // opacity is the fraction of the colour to blend in: into the lit colour, or into the finished
    // one if it is negative.
    ShadedColor getRepairTypeColor(const HitAttributes& hit) const;

    // Blends that colour in, if "IncludeFaceRepairType" is set. All channels of a shaded colour get
    // its mean opacity; a plain colour keeps its alpha.
    ShadedColor tintRepairType(const ShadedColor& color, const HitAttributes& hit) const;
    float4 tintRepairTypeRGBA(const float4& color, const HitAttributes& hit) const;

private:
    void addLightingParameters();
    void addTextureParameters();
    void addSurfaceParameters();
    void addTexturePlacementParameters();
    void updateEnvironment();
    void updateUsedAttributes();
    void noteEmission();

    // The steps of shade.
    ShadedColor shadeSurface(const Ray& ray, const HitAttributes& hit,
                             RenderContext& context) const;
    ShadedColor shadeShadowRay(const Ray& ray, const HitAttributes& hit) const;
    float4Result getSurfaceColor(const Ray& ray, const HitAttributes& hit) const;
    void fillHighlight(const ShadingFrame& frame, PhongBRDF* brdf) const;
    float4Result gatherInterreflection(const ShadingFrame& frame, const PhongBRDF& brdf) const;
    float4Result gatherLight(ShadingFrame* frame, PhongBRDF* brdf) const;

    // The shadows on a shadow catcher: their colour, with the coverage as alpha.
    float4 getShadowTint(ShadingFrame* frame) const;

    // The reflection if there is an environment image: a traced hit if "TrueReflections" is set,
    // otherwise the image.
    float4 traceReflection(const ShadingFrame& frame, const float4& direction,
                           const float4& origin) const;

    // Whether it is traced.
    bool mirrorsSceneToo(const Ray& ray) const;

    // Whether rays that pass through the surface change their direction.
    bool bendsLight() const { return mbTrueRefractions && std::fabs(mfIOR) > 1; }

    // The reflectivity of each channel.
    float4 getReflectivity(const ShadingFrame& frame) const;

    // Colours.
    float4 mDiffuse = {1, 1, 1, 1};
    float4 mSpecular = {0.2f, 0.2f, 0.2f, 1};
    float4 mAmbient = float4(0.0f);
    float4 mReflection = {0.2f, 0.2f, 0.2f, 0};
    float4 mEmissive = float4(0.0f);
    float4 mTransparency = float4(0.0f); // of each channel
    float mfShininess = 25;
    float mfCutoff; // no highlight below this cosine

    // Images, which are blended over the colours by their own alpha.
    TextureMap mDiffuseMap;
    TextureMap mSpecularMap;
    TextureMap mShininessMap;
    TextureMap mBumpMap;
    TextureMap mRoughnessMap;
    TextureMap mEnvironmentMap; // latitude-longitude
    TextureMap mReflectionMap;
    TextureMap mEmissiveMap;
    TextureMap mOpacityMap;
    TextureMap mNormalMap;
    Ref<Texture> mpUnlitDiffuseTexture;

    // Light from elsewhere.
    bool mbTrueReflections = false;
    bool mbTrueRefractions = false;
    bool mbDiffuseInterreflection = false;
    bool mbFastDiffuseInterreflection = false;
    bool mbPhongInterreflection = false;
    bool mbGlossyFlag = true;       // glossy gathers may skip their occlusion test
    int mnIrradianceMaxBounces = 1; // 0 or 1
    float mfIOR = 1;
    float mfDispersion = 0;
    Matrix4 mEnvironmentTransform;
    float mEnvironmentTransformLinearArray[16];

    // Seen by the shader's rays that leave the scene: a separate sphere map with
    // "EnvironmentTexture". Only active while there is such a texture.
    Ref<BackgroundShader> mpInternalBackground;
    const BackgroundShader* mpActiveEnvironment = nullptr;
    int mnBackgroundMapIndex = -1; // the sphere map's parameters
    int mnBackgroundTransformIndex = -1;

    // What getEmission read when it last changed, apart from the map's texels.
    float4 mKnownEmissive = float4(0.0f);
    TextureMap mKnownEmissiveMap;
    uint32_t mnEmissionStamp = 0;

    // The shape of the surface.
    float mfBumpStrength = 1;
    float mfRoughnessStrength = 0;
    float4 mVolumeNoise = float4(0.0f); // divisor and frequency of the octaves, scale, strength
    Matrix4 mWorldToUnitBox = Matrix4::identity();
    bool mbFlatShading = false;
    bool mbOneSided = false;

    // Modes.
    bool mbBlendUnlitWithBaseValue = false;
    bool mbRenderFaceIDs = false;
    bool mbIncludeFaceRepairType = false;
    float4 mRepairTypeColors[16] = {};

    // Clients set these, but they have no effect.
    int mnIrradianceSamples = 2;
    bool mbRenderSDM = false;
    float2 mEmissiveTextureRange = {0, 1};
};

} // namespace ZYN
