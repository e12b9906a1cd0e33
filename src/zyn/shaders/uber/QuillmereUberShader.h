#pragma once

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/core/VertexAttribute.h"
#include "zyn/shaders/BaseRayTracingShader.h"
#include "zyn/shaders/uber/ShadingFrame.h"
#include "zyn/shaders/uber/TextureMap.h"

namespace ZYN {

class PhongBRDF;
struct ShadowOrigin;

// The material of every model: Phong lighting with eleven images, reflection, refraction, light
// from other surfaces, and the modes in which the host shows a model's faces.
// The record's parent is Shader: clients that ask for ray-tracing shaders don't get this one.
//
// One source for each concern: QuillmereUberShader.cpp has the parameters and what follows from
// them, ...Surface.cpp the way from a hit to a colour, ...Materials.cpp what the images say about
// a point, ...Normals.cpp the bent normals, ...ShadowCatcher.cpp the invisible ground,
// ...Reflection.cpp and ...Transmission.cpp the rays that go on from the surface.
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
    float4 getEmissiveColor() const override { return mEmissive; }

    // Works out what follows from the parameters, whichever was written.
    void parameterChanged(int index) override;

    // The steps of shade.

    // The hit turned towards the viewer, with the normal that the material's images, its roughness
    // and its noise make of it. Without `maps` the normal and bump maps are left out; `flat` starts
    // from the face's normal.
    ShadingFrame computeShadingFrame(const Ray& ray, const HitAttributes& hit,
                                     RenderContext& context, bool maps, bool flat) const;

    // A surface that shows nothing but the shadows on it and what it mirrors, over what lies behind
    // it. The alpha is how much of that it covers.
    float4 shadeShadowCatcher(const Ray& ray, const HitAttributes& hit,
                              RenderContext& context) const;

    // The light that arrives from other surfaces, with one ray for each lobe of the BRDF. The flags
    // are for the gathers of the render context.
    float4 addInterreflection(const ShadingFrame& frame, const PhongBRDF& brdf,
                              bool skipDiffuseTest = false, bool skipGlossyTest = false) const;

    // What the surface mirrors, weighted with its reflectivity. `origin` is the start of rays that
    // leave the surface at a low angle, which the lights use too. With `weightOnly` a mirrored hit
    // counts in full and a miss not at all; the alpha is then how much the mirror image covers.
    float4 addReflection(const ShadingFrame& frame, ShadowOrigin* origin, bool weightOnly) const;

    // The surface laid over what is seen through it. `opacity` is the material's, for each channel.
    ShadedColor addTransmission(const ShadedColor& surface, const ShadingFrame& frame,
                                bool transparent, const float4& opacity) const;

    // The surface behind the smoke and fog that the ray crossed on its way to the hit.
    ShadedColor shadeVolumes(const ShadedColor& surface, const Ray& ray, const HitAttributes& hit,
                             RenderContext& context) const;

    // The colour that is seen through the surface, bent by its index of refraction, with the mean
    // opacity of what is there as alpha. Callers stop at kMaxTransmissions.
    float4 traceTransmission(const ShadingFrame& frame) const;
    static constexpr uint32_t kMaxTransmissions = 7;

    // What the material says about a point. Those named `sample...` need their texture.

    float4 getUnlitColor(float2 uv, float footprint) const; // needs "UnlitDiffuseTexture"
    float4 getOpacity(float2 uv, float footprint) const;    // for each channel
    float4 getFaceID(const HitAttributes& hit) const;       // see getFaceIDColor

    float4 sampleDiffuse(float2 uv, float footprint, TEXEL_FILTER filter) const;
    float4 sampleSpecular(float2 uv, float footprint, TEXEL_FILTER filter) const;
    float4 sampleEmissive(float2 uv, float footprint, TEXEL_FILTER filter) const;
    float4 sampleReflection(float2 uv, float footprint, TEXEL_FILTER filter) const; // w = 0
    float4 sampleOpacity(float2 uv, float footprint, TEXEL_FILTER filter) const;    // w = 0
    float sampleShininess(float2 uv, float footprint, TEXEL_FILTER filter) const;

    // An image, as it is or laid over a plain colour with its alpha; w = 1.
    static float4 sampleModulatedColor(const TextureMap& map, bool blend, const float4& base,
                                       float2 uv, float footprint, TEXEL_FILTER filter);

    // What the material makes of a normal. The normal and bump maps must be there; `negate` is set
    // for a surface that is seen from behind.
    float4 normalMapNormal(float2 uv, const float4& normal, const float4& tangent,
                           const float4& binormal, TEXEL_FILTER filter) const;
    float4 bumpNormal(float2 uv, const float4& normal, const float4& tangent,
                      const float4& binormal, bool negate) const;
    float2 bumpGradient(float2 uv) const;
    float4 roughnessJitter(float2 uv, RenderContext& context, const float4& normal,
                           const float4& tangent) const;
    float4 volumeNoiseNormal(const float4& point, const float4& normal) const;

    // What "EnvironmentTexture" shows in a direction, times a colour.
    float4 lookupEnvironment(const float4& direction, float footprint, const float4& color,
                             TEXEL_FILTER filter) const;

    // How the host marks the face's kind of mesh repair; transparent when it has none. The opacity
    // is how much of the colour to mix in: into the lit colour, or into the finished one if it is
    // negative.
    ShadedColor getRepairTypeColor(const HitAttributes& hit) const;

    // Mixes that colour in, if "IncludeFaceRepairType" asks for it. All channels of a shaded colour
    // get its mean opacity; a plain colour keeps its alpha.
    ShadedColor tintRepairType(const ShadedColor& color, const HitAttributes& hit) const;
    float4 tintRepairTypeRGBA(const float4& color, const HitAttributes& hit) const;

private:
    void addLightingParameters();
    void addTextureParameters();
    void addSurfaceParameters();
    void addTexturePlacementParameters();
    void updateEnvironment();

    // The steps of shade.
    ShadedColor shadeSurface(const Ray& ray, const HitAttributes& hit,
                             RenderContext& context) const;
    ShadedColor shadeShadowRay(const Ray& ray, const HitAttributes& hit) const;
    float4 getSurfaceColor(const Ray& ray, const HitAttributes& hit) const;
    bool isClear(const ShadingFrame& frame, const float4& opacity) const;
    void fillHighlight(const ShadingFrame& frame, PhongBRDF* brdf) const;
    float4 gatherLight(ShadingFrame* frame, PhongBRDF* brdf) const;

    // Where shadows lie on a shadow catcher: their colour, with the coverage as alpha.
    float4 getShadowTint(ShadingFrame* frame) const;

    // What the surface mirrors when it has an environment image: a traced hit if
    // "TrueReflections" asks for it, else the image, times the reflectivity, which may come from
    // "ReflectionTexture".
    float4 traceReflection(const ShadingFrame& frame, const float4& direction, const float4& origin,
                           const float4& reflectivity) const;
    float4 traceReflectionTextured(const ShadingFrame& frame, const float4& direction,
                                   const float4& origin) const;

    // How much of each channel the surface mirrors.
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

    // Images, which lie over the colours with their own alpha.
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

    // What the shader's rays see where they leave the scene: a sphere map of its own that shows
    // "EnvironmentTexture". Active only while there is such a texture.
    Ref<BackgroundShader> mpInternalBackground;
    const BackgroundShader* mpActiveEnvironment = nullptr;
    int mnBackgroundMapIndex = -1; // the sphere map's parameters
    int mnBackgroundTransformIndex = -1;

    // The shape of the surface.
    float mfBumpStrength = 1;
    float mfRoughnessStrength = 0;
    float4 mVolumeNoise = float4(0.0f); // divisor and frequency of the octaves, scale, strength
    Matrix4 mWorldToUnitBox = Matrix4::identity();
    bool mbFlatShading = false;

    // Modes.
    bool mbBlendUnlitWithBaseValue = false;
    bool mbRenderFaceIDs = false;
    bool mbIncludeFaceRepairType = false;
    float4 mRepairTypeColors[16] = {};

    // Clients set these; nothing reads them.
    int mnIrradianceSamples = 2;
    bool mbRenderSDM = false;
    float2 mEmissiveTextureRange = {0, 1};
};

} // namespace ZYN
