// The invisible ground shows what it stands before, with shadows and mirror images on it.
#include <gtest/gtest.h>

#include "../ExpectNear.h"
#include "Panes.h"
#include "zyn/backgrounds/ConstantColorBackground.h"
#include "zyn/lights/PointLight.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace {

using namespace ZYN;

// A white light of which obstacles let only a share through.
class ShadedLight : public Light {
    ZYN_ASSET_TYPE(ShadedLight, Light)

public:
    void addContribution(const ShadingPoint&, ShadowOrigin*, const MaterialBRDF&,
                         const LightTerms& terms, float4* sum) const override {
        ++mnAsked;
        *sum += float4(1, 1, 1, 0) * (terms.mbShadows ? mfShare : 1);
    }
    float mfShare = 1;
    mutable int mnAsked = 0;
};

class ShadowCatcher : public testing::Test {
protected:
    ShadowCatcher() {
        setFlags(FACE_SHADOW_CATCHER | FACE_RECEIVES_SHADOWS);
        mSquare.mpMesh->setFaceStream(FACE_FLAGS, 1, UINT, mFlags);
        mSquare.mpLights->clearLights();
        mSquare.mpLights->addLight(mpLight);
        mpBackground->setParameter("Background Color", 0.0f, 0.0f, 1.0f, 1.0f);
        mpMaterial->setParameter("Diffuse", 1.0f, 0.0f, 0.0f, 1.0f);
        mpMaterial->setParameter("Specular", 0.0f, 0.0f, 0.0f, 1.0f);
        mSquare.mContext.mpBackground[0] = mpBackground.get();
    }

    void setFlags(uint32_t flags) { mFlags[0] = mFlags[1] = flags; }

    // Two large sides that look away from each other, at z = 0 and `far`.
    Ref<GeometryInst> makeBody(float far) {
        const Ref<OwnedMesh> sides(
            new OwnedMesh({-1, -1, 0, 3, -1, 0, -1, 3, 0, -1, -1, far, 3, -1, far, -1, 3, far},
                          {0, 1, 2, 3, 5, 4}));
        sides->setFaceStream(FACE_FLAGS, 1, UINT, mFlags);
        const Ref<GeometryInst> body = Place(sides, mpMaterial);
        body->setLightCollection(mSquare.mpLights);
        return body;
    }

    void expectSeen(const float4& rgba, Ray ray = LitSquare::rayFrom(1)) {
        mSquare.prepare().traceAndShade(&ray, kNoSky);
        ExpectColor(ray.mShaded.toRGBA(), rgba);
    }

    const Ref<QuillmereUberShader> mpMaterial = new QuillmereUberShader;
    const Ref<ShadedLight> mpLight = new ShadedLight;
    const Ref<BackgroundShader> mpBackground = new ConstantColorBackground;
    uint32_t mFlags[2];
    LitSquare mSquare{mpMaterial};
};

TEST_F(ShadowCatcher, ShowsWhereLightIsMissing) {
    expectSeen({0, 0, 1, 1});
    mpLight->mfShare = 0.5f;
    expectSeen({0.5f, 0, 0.5f, 1});
    mpLight->mfShare = 0;
    expectSeen({1, 0, 0, 1});

    mpMaterial->setParameter("Ambient", 1.0f, 1.0f, 1.0f, 0.0f); // brightens the shadow
    expectSeen({0.5f, 0, 0.5f, 1});
    mpMaterial->setParameter("Transparency", 0.5f, 0.5f, 0.5f, 0.0f);
    expectSeen({0.25f, 0, 0.75f, 1});
}

TEST_F(ShadowCatcher, AsksNoLightForAShadowThatWouldNotShow) {
    mpMaterial->setParameter("Transparency", 1.0f, 1.0f, 1.0f, 0.0f);
    mpLight->mfShare = 0;
    expectSeen({0, 0, 1, 1});
    EXPECT_EQ(mpLight->mnAsked, 0);
}

// Or a box would show its shadows twice.
TEST_F(ShadowCatcher, HidesItsOwnFarSide) {
    mSquare.mpScene->setRoot(makeBody(-1));
    mpLight->mfShare = 0.5f;
    expectSeen({0.5f, 0, 0.5f, 1});
}

TEST_F(ShadowCatcher, IsInvisibleToGatheredLight) {
    Panes panes({{0, mpMaterial, FACE_SHADOW_CATCHER | FACE_RECEIVES_SHADOWS},
                 {-5, new PaneShader({0, 1, 0, 0}, 1)}});
    panes.mContext.mpBackground[0] = mpBackground.get();
    Ray gathered({1, 0, 0, 1}, {-1, 0, 0, 0});
    gathered.incrementCounter(COUNT_DIFFUSE);
    panes.mContext.traceAndShade(&gathered);
    ExpectColor(gathered.mShaded.toRGBA(), {0, 1, 0, 1});
}

// The light of the surroundings would count twice.
TEST_F(ShadowCatcher, ShowsNoBackgroundToGatheredLight) {
    Ray gathered = LitSquare::rayFrom(1);
    gathered.incrementCounter(COUNT_DIFFUSE);
    expectSeen({0, 0, 0, 0}, gathered);
}

// Also one that is inside it, and behind more leaves than are looked through one by one.
TEST_F(ShadowCatcher, ShowsOthersBehindIt) {
    const Ref<GeometryGroupInst> both(new GeometryGroupInst);
    both->addChild(makeBody(-3));
    const Ref<GeometryInst> inside = makeBody(-1);
    inside->setTransformer(MoveBy(0, 0, -1));
    both->addChild(inside);
    mSquare.mpScene->setRoot(both);
    mpLight->mfShare = 0.5f;
    expectSeen({0.75f, 0, 0.25f, 1});

    const Ray ray = LitSquare::rayFrom(1);
    const ShadedColor seen =
        mSquare.prepare().traceTransmittedRay(Ray(), ray.mOrigin, ray.mDirection);
    ExpectColor(seen.toRGBA(), {0.75f, 0, 0.25f, 1});
}

TEST_F(ShadowCatcher, WithoutShadowsIsNothing) {
    mpLight->mfShare = 0.5f;
    setFlags(FACE_SHADOW_CATCHER);
    expectSeen({0, 0, 1, 1});
}

// A mirror of half strength shows half of what stands before it and half of what lies behind.
TEST_F(ShadowCatcher, MirrorsWhatStandsOnItInItsFullColor) {
    mpMaterial->setParameter("TrueReflections", true);
    mpMaterial->setParameter("Specular", 1.0f, 1.0f, 1.0f, 1.0f);
    mpMaterial->setParameter("Reflection", 0.5f, 0.5f, 0.5f, 0.0f);
    Panes panes({{0, mpMaterial, FACE_SHADOW_CATCHER | FACE_RECEIVES_SHADOWS},
                 {5, new PaneShader({0, 0, 1, 0}, 1)}});
    Ray ray({1, 0, 0, 1}, {-1, 0, 0, 0});
    panes.mContext.traceAndShade(&ray);
    ExpectColor(ray.mShaded.toRGBA(), {0.5f, 0, 0.5f, 1}); // before a red background
}

// What stands in a corner is seen in the floor and both walls at once, as in other mirrors.
TEST_F(ShadowCatcher, ShowsAThirdMirrorImage) {
    constexpr uint32_t kCatches = FACE_SHADOW_CATCHER | FACE_RECEIVES_SHADOWS;
    mpMaterial->setParameter("TrueReflections", true);
    mpMaterial->setParameter("Specular", 1.0f, 1.0f, 1.0f, 1.0f);
    mpMaterial->setParameter("Reflection", 0.5f, 0.5f, 0.5f, 0.0f);
    Panes panes({{-1, new PaneShader({1, 0, 0, 0}, 1)},
                 {0, mpMaterial, kCatches},
                 {5, mpMaterial, kCatches},
                 {6, new PaneShader({0, 0, 1, 0}, 1)}});
    Ray ray({1, 0, 0, 1}, {-1, 0, 0, 0});
    panes.mContext.traceAndShade(&ray);
    ExpectColor(ray.mShaded.toRGBA(), {0.5f + 0.125f, 0, 0.25f + 0.125f, 1});
}

// Each mirror shows all the others, and these show it again.
TEST_F(ShadowCatcher, MirrorsInMirrorsComeToAnEnd) {
    mpMaterial->setParameter("TrueReflections", true);
    mpMaterial->setParameter("Specular", 1.0f, 1.0f, 1.0f, 1.0f);
    std::vector<Pane> walls;
    for (const float x : {-2, -1, 0, 5, 6, 7})
        walls.push_back({x, mpMaterial, FACE_SHADOW_CATCHER | FACE_RECEIVES_SHADOWS});
    Panes panes(walls);
    Ray ray({1, 0, 0, 1}, {-1, 0, 0, 0});
    ray.mnDepth = 42; // soon too deep to go on
    panes.mContext.traceAndShade(&ray);
    EXPECT_LT(panes.mContext.mStats[STAT_FURTHER_RAYS], 300);
}

// Shadow rays start a little above the ground, where a lamp is much nearer in a small scene.
TEST_F(ShadowCatcher, ALowLampThrowsNoShadowOfItsOwn) {
    const Ref<PointLight> lamp(new PointLight);
    lamp->setPosition(0.26f, 0.5f, 0.01f);
    mSquare.mpLights->clearLights();
    mSquare.mpLights->addLight(lamp);
    for (const bool shadows : {true, false}) {
        lamp->setCastsShadows(shadows);
        expectSeen({0, 0, 1, 1});
    }
}

TEST_F(ShadowCatcher, WithoutLightHasNoShadow) {
    mSquare.mpLights->clearLights();
    expectSeen({0, 0, 1, 1});
}

} // namespace
