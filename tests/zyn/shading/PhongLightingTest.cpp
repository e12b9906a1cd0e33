// The Phong material: how it answers lights, and what the simple shaders make of it.
#include <gtest/gtest.h>

#include "../CountingAllocator.h"
#include "../ExpectNear.h"
#include "../textures/TestImage.h"
#include "Panes.h"
#include "ShadingParts.h"
#include "zyn/backgrounds/ConstantColorBackground.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/shaders/BaseRayTracingShader.h"

namespace {

using namespace ZYN;

const float4 kUp(0, 0, 1, 0), kWhite(1, 1, 1, 1);

// The unit direction that stands `degrees` away from up.
float4 Tilted(float degrees) {
    const float angle = degrees * static_cast<float>(M_PI) / 180;
    return {std::sin(angle), 0, std::cos(angle), 0};
}

TEST(PhongLighting, HighlightsEndAtTheCutoff) {
    PhongBRDF brdf;
    ExpectNear(brdf.evaluateAmbient(), {0.1f, 0.1f, 0.1f, 0});
    EXPECT_FLOAT_EQ(brdf.mfCutoff, std::pow(0.001f, 0.04f));
    brdf.mDiffuse = {0.5f, 0, 0, 0};
    brdf.mSpecular = {0, 1, 0, 0};
    for (const float shininess : {25.0f, 100.0f}) { // it doesn't move the cutoff
        brdf.mfShininess = shininess;
        for (const float degrees : {0.0f, 40.0f, 41.0f}) {
            // Viewer and light on the same side, so that the half vector lies between them.
            const float4 direction = Tilted(degrees);
            const float cosine = direction.z;
            ExpectNear(brdf.evaluate(kUp, direction, direction, kWhite),
                       {0.5f * cosine, degrees < 41 ? std::pow(cosine, shininess) : 0, 0, 0});
        }
    }
    ExpectNear(brdf.evaluate(kUp, kUp, Tilted(91), kWhite), float4(0.0f));
}

class PhongIlluminate : public testing::Test {
protected:
    const Ref<StraightLight> mpLight = new StraightLight;
    RenderContext mContext;
    const Ray mRay;
    const HitAttributes mHit;
    const ShadingPoint mPoint = {{0, 0, 0, 1}, kUp, kUp, Tilted(30), mRay, mHit, mContext};
};

TEST_F(PhongIlluminate, AddsUpTheSamplesOfBothLobes) {
    PhongBRDF brdf;
    brdf.mDiffuse = {1, 0, 0, 1};
    brdf.mSpecular = {0, 1, 0, 1};
    ExpectNear(brdf.illuminate(*mpLight, 0, 0, mPoint, {false, true, true}), {2, 2, 0, 1});
    ExpectNear(mpLight->mHighlightAxis, Tilted(-30));
    ExpectNear(brdf.illuminate(*mpLight, 0, 0, mPoint, {false, false, false}), {0, 0, 0, 1});

    mpLight->mnDiffuseSamples = 0;
    brdf.mDiffuse = {0, 0, 0, 1};
    ExpectNear(brdf.illuminate(*mpLight, 0, 0, mPoint, {false, true, false}), {0, 0, 0, 1});
    EXPECT_EQ(mpLight->mnDiffuseSamples, 0);
}

TEST_F(PhongIlluminate, ABareBRDFTakesOneSampleWithAttenuation) {
    class Mirror : public MaterialBRDF {
        float4Result evaluate(const float4&, const float4&, const float4&,
                              const float4& color) const override {
            return color;
        }
    };
    ExpectNear(Mirror().illuminate(*mpLight, 0, 0, mPoint, {false}), {0.5f, 0.5f, 0.5f, 0});
    mpLight->mSample.mColor = {0, 0, 0, 1}; // black stays as it is
    ExpectNear(Mirror().illuminate(*mpLight, 0, 0, mPoint, {false}), {0, 0, 0, 1});
    mpLight->mSample.mDirection = {1, 0, 0, 0};
    ExpectNear(Mirror().illuminate(*mpLight, 0, 0, mPoint, {false}), float4(0.0f));
}

const char* const kSimpleShaders[] = {"CompleteOpenGL", "CompleteOpenGLTextured",
                                      "CompleteOpenGLTexturedBumped"};

TEST(SimpleShaders, OnlyTexturedOnesLightTheirBackFaces) {
    for (const char* name : kSimpleShaders) {
        const Ref<Shader> shader(ObjectFactory().create(name));
        shader->setParameter("Diffuse", 0.25f, 0.5f, 1.0f, 1.0f);
        shader->setParameter("Specular", 0.0f, 0.0f, 0.0f, 0.0f);
        LitSquare square(shader);
        RenderContext& context = square.prepare();
        for (const float side : {1.0f, -1.0f}) {
            SCOPED_TRACE(std::string(name) + (side > 0 ? " from the front" : " from behind"));
            const bool turns = side < 0 && name != kSimpleShaders[0];
            square.mpLight->mSample.mDirection = kUp * (turns ? -1.0f : 1.0f);
            Ray ray = LitSquare::rayFrom(side);
            ASSERT_TRUE(context.traceAndShade(&ray, kNoSky));
            ExpectNear(ray.mShaded.toRGBA(), {0.25f, 0.5f, 1, 1});
            EXPECT_EQ(square.mpLight->mbBackfacing, turns);
            ExpectNear(square.mpLight->mNormal, kUp * (turns ? -1.0f : 1.0f));
        }
        square.mpInstance->setLightCollection(nullptr);
        square.prepare();
        Ray ray = LitSquare::rayFrom(1);
        ASSERT_TRUE(context.traceAndShade(&ray, kNoSky));
        ExpectNear(ray.mShaded.toRGBA(), {0, 0, 0, 1});
    }
}

TEST(SimpleShaders, OnlyCameraRaysSeeReflections) {
    const Ref<ConstantColorBackground> sky(new ConstantColorBackground);
    sky->setParameter("Background Color", 0.5f, 0.0f, 1.0f, 1.0f);
    for (const char* name : kSimpleShaders) {
        SCOPED_TRACE(name);
        const Ref<Shader> shader(ObjectFactory().create(name));
        shader->setParameter("Reflections", true);
        shader->setParameter("Reflectivity", 0.5f, 1.0f, 1.0f, 1.0f);
        LitSquare square(shader);
        square.mpInstance->setLightCollection(nullptr);
        RenderContext& context = square.prepare();
        context.mpBackground[1] = sky.get();
        for (const int depth : {0, 1}) {
            Ray ray = LitSquare::rayFrom(1);
            ray.mnDepth = depth;
            ASSERT_TRUE(context.traceAndShade(&ray, kNoSky));
            // The mirror image's opacity comes on top of the surface's own.
            ExpectNear(ray.mShaded.toRGBA(),
                       depth == 0 ? float4(0.25f, 0, 1, 2) : float4(0, 0, 0, 1));
        }
    }
}

TEST(SimpleShaders, OnlyCameraRaysGatherLightFromOtherSurfaces) {
    Panes panes({{0.01f, new PaneShader({0.5f, 0.5f, 0.5f, 0}, 1)}});
    HitAttributes hit; // in front of the pane
    hit.mPosition = {0, 0, 0, 1};
    hit.mNormal = hit.mGeometricNormal = {1, 0, 0, 0};
    for (const char* name : kSimpleShaders) {
        SCOPED_TRACE(name);
        const Ref<Shader> shader(ObjectFactory().create(name));
        shader->setParameter("Diffuse", 0.25f, 0.5f, 1.0f, 1.0f);
        shader->setParameter("Diffuse Inter-reflection", true);
        for (const int depth : {0, 1}) {
            Ray ray({1, 0, 0, 1}, {-1, 0, 0, 0});
            ray.mfTMax = 1;
            ray.mnDepth = depth;
            ExpectNear(shader->shade(ray, hit, panes.mContext).toRGBA(),
                       depth == 0 ? float4(0.125f, 0.25f, 0.5f, 1) : float4(0, 0, 0, 1));
        }
    }
}

TEST(SimpleShaders, TheImageIsReadAtTheLevelOfTheFootprint) {
    CountingAllocator allocator;
    const Ref<IContext> context = CreateContext(&allocator);
    // Black and white columns: grey from the second level on.
    const Ref<TestImage<float4>> image(new TestImage<float4>(
        8, 8, [](int32_t x, int32_t) { return float4(static_cast<float>(x % 2)); }));
    const Ref<ITexture2D> stripes(CreateTexture(*context, "Texture2D4f", image));
    const Ref<LightCollection> lights(new LightCollection);
    lights->addLight(new StraightLight);
    RenderContext renderContext;
    HitAttributes hit;
    hit.mNormal = hit.mGeometricNormal = kUp;
    hit.mTexCoords[0] = {0.5f / 8, 0.5f / 8, 0, 0};
    hit.mTexCoordScales[0] = 0.5f;
    hit.mpLightCollection = lights.get();
    Ray ray({0, 0, 1, 1}, -kUp);
    ray.mfTMax = 1;
    const struct {
        const char* mName;
        float mTexels, mSeen;
    } cases[] = {{"CompleteOpenGLTextured", 4, 0}, // is half as wide on the image
                 {"CompleteOpenGLTextured", 8, 0.5f},
                 {"CompleteOpenGLTexturedBumped", 3, 0},
                 {"CompleteOpenGLTexturedBumped", 4, 0.5f}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.mName);
        const Ref<Shader> shader(ObjectFactory().create(c.mName));
        shader->setParameter("Specular", 0.0f, 0.0f, 0.0f, 0.0f);
        shader->setParameter("DiffuseTexture", stripes);
        ray.mfFootprintSpread = c.mTexels / 8;
        EXPECT_FLOAT_EQ(shader->shade(ray, hit, renderContext).mColor.x, c.mSeen);
    }
}

TEST(RayTracingShaders, PrintPreviewShapesCoverTheSurfaceBehindThem) {
    const Ref<BaseRayTracingShader> shader(new BaseRayTracingShader);
    LitSquare square(shader);
    const Ref<StraightLight> glow(new StraightLight);
    glow->mnKind = LIGHT_MESH; // doesn't light them
    square.mpLights->addLight(glow);
    RenderContext& context = square.prepare();
    const ShadedColor surface({1, 0, 1, 0}, {0.5f, 0.5f, 0.5f, 0}, true);
    HitAttributes hit;
    hit.mpLightCollection = square.mpLights.get();

    const Ref<PrimitiveCollection> spheres(new PrimitiveCollection);
    context.mpPrimitives = spheres.get();
    for (const float height : {0.0f, -5.0f, 0.5f}) {
        if (height != 0) {
            spheres->beginPrimitives();
            PathPoint point = {{0.25f, 0.5f, height}};
            point.mfRadius = 0.25f;
            const float color[] = {0.2f, 0.4f, 0.6f, 0.1f};
            std::copy_n(color, 4, point.mColor);
            spheres->addSphere(point);
            spheres->endPrimitives();
        }
        Ray ray = LitSquare::rayFrom(1);
        ray.mfTMax = 1;
        const ShadedColor seen = shader->shadePrintPreviewPrimitives(surface, ray, hit, context);
        EXPECT_TRUE(seen.mbDispersive);
        ExpectNear(seen.toRGBA(), height > 0 ? float4(0.2f, 0.4f, 0.6f, 1) : surface.toRGBA());
        EXPECT_FLOAT_EQ(ray.mfTMax, height > 0 ? 0.25f : 1);
    }
}

} // namespace
