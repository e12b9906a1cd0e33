// The rays that go on from a surface of the host's material: through it, off it and around it.
#include <gtest/gtest.h>

#include <set>
#include <utility>

#include "../ExpectNear.h"
#include "../PaintedMap.h"
#include "Panes.h"
#include "zyn/backgrounds/SphereMapBackground.h"
#include "zyn/geometry/Volume.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace {

using namespace ZYN;

// The material at x = 0 between a blue wall at 5, behind the viewer, and a red one at -5.
class Hall {
public:
    explicit Hall(float thickness = 0, bool blueWall = true)
        : mPanes(makePanes(thickness, blueWall)) {
        for (const char* name : {"Diffuse", "Specular", "Reflection"})
            mpMaterial->setParameter(name, 0.0f, 0.0f, 0.0f, 0.0f);
        SetIntegrator(&mPanes.mContext, mIntegrator);
        mPanes.mContext.mIORList.resetTo(1);
    }

    // A hit of the material, as its operations take it.
    struct Hit {
        Hit(const Hall& hall, const Ray& from) : mRay(from) {
            RenderContext& context = hall.mPanes.mContext;
            context.traceClosest(&mRay);
            mRay.mBarycentric.x = 1 - mRay.mBarycentric.y - mRay.mBarycentric.z;
            mRay.mpHit->mpPreShader->preShade(mRay.mpHit->mIndex, mRay.mBarycentric,
                                              mRay.hitPoint(), &mAttributes);
        }
        Ray mRay;
        HitAttributes mAttributes;
    };
    ShadingFrame frame(const Hit& hit) const {
        ShadingFrame frame = mpMaterial->computeShadingFrame(hit.mRay, hit.mAttributes,
                                                             mPanes.mContext, true, false);
        frame.mbPerturbed = true;
        return frame;
    }

    const Ref<QuillmereUberShader> mpMaterial = new QuillmereUberShader;
    const Ref<PaneShader> mpBlue = new PaneShader({0, 0, 1, 0}, 1);
    const Ref<PaneShader> mpRed = new PaneShader({1, 0, 0, 0}, 1);
    mutable Panes mPanes;

private:
    std::vector<Pane> makePanes(float thickness, bool blueWall) const {
        std::vector<Pane> panes = {{0, mpMaterial, kDefaultFaceFlags, 1, thickness}, {-5, mpRed}};
        if (blueWall) panes.push_back({5, mpBlue});
        return panes;
    }

    const ProgressiveIntegrator2D mIntegrator;
};

// Towards the material's front, at an angle to its normal.
Ray arriving(float degrees = 0, int transmissions = 0) {
    const float angle = degrees * static_cast<float>(M_PI) / 180;
    Ray ray({1, 0, 0, 1}, {-std::cos(angle), std::sin(angle), 0, 0});
    ray.setCounter(COUNT_TRANSMISSION, transmissions);
    return ray;
}

void makeGlass(QuillmereUberShader* material, float ior = 1.5f) {
    material->setParameter("Transparency", 1.0f, 1.0f, 1.0f, 0.0f);
    material->setParameter("TrueRefractions", true);
    material->setParameter("IOR", ior);
}

TEST(Transmission, APaneOfGlassShiftsWhatLiesBehindIt) {
    const struct {
        float mfIOR, mfDispersion;
        bool mbTrueRefractions;
        double mInside; // the index that the ray meets
    } cases[] = {{1.5f, 0, true, 1.5},
                 {1.5f, 0, false, 1},
                 {1, 0, true, 1},
                 {0.8f, 0, true, 1},
                 {1.5f, 0.4f, true, 1.6}};
    for (const auto& [ior, dispersion, refractions, inside] : cases) {
        Hall hall(1);
        makeGlass(hall.mpMaterial.get(), ior);
        hall.mpMaterial->setParameter("TrueRefractions", refractions);
        hall.mpMaterial->setParameter("Dispersion", dispersion);
        Ray ray = arriving(45, 1);
        ray.mfDispersionSample = 0.5f;
        EXPECT_TRUE(hall.mPanes.mContext.traceAndShade(&ray, kNoSky));
        ExpectColor(ray.mShaded.mColor, {1, 0, 0, 0});
        EXPECT_EQ(ray.mShaded.mbDispersive, dispersion > 0);

        ASSERT_EQ(hall.mpRed->mRays.size(), 1);
        const Ray& behind = hall.mpRed->mRays[0];
        EXPECT_NEAR(behind.mDirection.y, M_SQRT1_2, 1e-5);
        EXPECT_NEAR(behind.hitPoint().y, 5 + std::tan(std::asin(M_SQRT1_2 / inside)), 1e-4);
        EXPECT_EQ(behind.getCounter(COUNT_TRANSMISSION), 3);
        EXPECT_EQ(hall.mPanes.mContext.mIORList.size(), 1);
    }
}

// Or it would only be bent on its way in.
TEST(Transmission, LightMeetsTheFarSideOfGlassWhoseBackFacesAreCulled) {
    for (const bool culls : {false, true}) {
        Hall hall(1);
        makeGlass(hall.mpMaterial.get());
        hall.mPanes.mContext.mbBackfaceCulling = culls;
        Ray ray = arriving(45, 1);
        EXPECT_TRUE(hall.mPanes.mContext.traceAndShade(&ray, kNoSky));
        ASSERT_EQ(hall.mpRed->mRays.size(), 1);
        EXPECT_NEAR(hall.mpRed->mRays[0].mDirection.y, M_SQRT1_2, 1e-5);
    }
}

// Each pane shades itself again when its colour isn't a number, but not the panes behind it too.
TEST(Transmission, RubbishBehindManyPanesIsLookedAtAFewTimesOnly) {
    const Ref<QuillmereUberShader> material(new QuillmereUberShader);
    material->setParameter("Transparency", 0.5f, 0.5f, 0.5f, 0.0f);
    std::vector<Pane> row;
    for (int i = 1; i <= 8; ++i)
        row.push_back({static_cast<float>(i), material});
    Panes panes(row);
    const ProgressiveIntegrator2D integrator;
    SetIntegrator(&panes.mContext, integrator);
    panes.mContext.mIORList.resetTo(1);
    const auto countRays = [&](float emission) {
        material->setParameter("Emissive", emission, 0.0f, 0.0f, 0.0f);
        panes.mContext.mStats[STAT_FURTHER_RAYS] = 0;
        Ray ray({0, 0, 0, 1}, {1, 0, 0, 0});
        panes.mContext.traceAndShade(&ray, kNoSky);
        EXPECT_TRUE(isFinite4(ray.mShaded.mColor));
        return panes.mContext.mStats[STAT_FURTHER_RAYS];
    };
    const uint32_t usual = countRays(1);
    EXPECT_GE(usual, 8);
    EXPECT_LT(countRays(std::nanf("")), 10 * usual);
}

TEST(Transmission, OnlyTheFirstSurfaceOfAPathMirrorsToo) {
    const float share = 0.04f; // at normal incidence on glass
    for (const int transmissions : {0, 1}) {
        Hall hall;
        makeGlass(hall.mpMaterial.get());
        const Hall::Hit hit(hall, arriving(0, transmissions));
        const float4 seen = hall.mpMaterial->traceTransmission(hall.frame(hit));
        ASSERT_EQ(hall.mpRed->mRays.size(), 1);
        if (transmissions > 0) {
            ExpectColor(seen, {1, 0, 0, 1});
            EXPECT_EQ(hall.mpRed->mRays[0].mfWeight, 1);
            EXPECT_TRUE(hall.mpBlue->mRays.empty());
            continue;
        }
        ExpectColor(seen, {1 - share, 0, share, 1});
        EXPECT_NEAR(hall.mpRed->mRays[0].mfWeight, 1 - share, 1e-5f);
        ASSERT_EQ(hall.mpBlue->mRays.size(), 1);
        EXPECT_NEAR(hall.mpBlue->mRays[0].mfWeight, share, 1e-5f);
        EXPECT_EQ(hall.mpBlue->mRays[0].getCounter(COUNT_REFLECTION), 1);
    }
}

// Also behind a pane in its mirror image.
TEST(Transmission, GlassMirrorsItsOwnSurroundings) {
    const MapMaker maps;
    const Ref<QuillmereUberShader> glass(new QuillmereUberShader), pane(new QuillmereUberShader);
    makeGlass(glass.get());
    glass->setParameter("EnvironmentTexture", maps.fill({0, 0, 1, 1}));
    pane->setParameter("Transparency", 1.0f, 1.0f, 1.0f, 0.0f);
    for (const float distance : {-1.0f, 5.0f}) {
        Panes panes({{0, glass}, {distance, pane}}); // before a red background
        panes.mContext.mIORList.resetTo(1);
        Ray ray = arriving();
        panes.mContext.traceAndShade(&ray);
        ExpectColor(ray.mShaded.mColor, {0.96f, 0, 0.04f, 0});
    }
}

TEST(Transmission, LightIsThrownBackInsideAFewTimes) {
    for (const int transmissions : {2, 5}) {
        Hall hall(1);
        makeGlass(hall.mpMaterial.get());
        Ray ray({-0.5f, 0, 0, 1}, {0.5f, std::sqrt(0.75f), 0, 0}); // towards the front, from inside
        ray.setCounter(COUNT_TRANSMISSION, transmissions);
        hall.mPanes.mContext.traceAndShade(&ray, kNoSky);
        // Three times back and forth, then out at the other side; or straight out at once.
        const Ref<PaneShader> wall = transmissions == 2 ? hall.mpRed : hall.mpBlue;
        ASSERT_EQ(wall->mRays.size(), 1);
        EXPECT_EQ(wall->mRays[0].getCounter(COUNT_TRANSMISSION), 6);
        EXPECT_NEAR(wall->mRays[0].mDirection.y, ray.mDirection.y, 1e-5f);
    }
}

// Or the scene behind a ball of glass would be seen twice, bent and straight.
TEST(Transmission, PathsThatMatterLittleAreBentToo) {
    Hall hall;
    makeGlass(hall.mpMaterial.get());
    Ray ray = arriving(45, 1);
    ray.mfWeight = 0.01f;
    for (int pass = 0; pass < 100; ++pass) {
        Ray next = ray;
        next.mnPass = pass;
        hall.mPanes.mContext.traceAndShade(&next, kNoSky);
    }
    ASSERT_EQ(hall.mpRed->mRays.size(), 100);
    for (const Ray& behind : hall.mpRed->mRays)
        EXPECT_LT(behind.mDirection.y, 0.6f);
}

TEST(Transmission, TheSurfaceLiesOverWhatIsBehindIt) {
    const ShadedColor surface({0, 1, 0, 0}, {0.25f, 0.25f, 0.25f, 0});
    const float4 opacity(0.5f);
    const struct {
        int mnGathers, mnTransmissions;
        bool mbTransparent;
        float mfOpacity; // with which the surface shows
        size_t mnRays;
    } cases[] = {
        {0, 0, false, 0.5f, 1}, {0, 8, true, 0.5f, 1}, {1, 0, true, 0.5f, 1}, {1, 0, false, 1, 0}};
    for (const auto& [gathers, transmissions, transparent, shown, rays] : cases) {
        Hall hall;
        Ray ray = arriving(0, transmissions);
        ray.setCounter(COUNT_DIFFUSE, gathers);
        const Hall::Hit hit(hall, ray);
        const ShadedColor seen =
            hall.mpMaterial->addTransmission(surface, hall.frame(hit), transparent, opacity);
        ExpectColor(seen.mColor, {1 - shown, shown, 0, 0});
        ExpectColor(seen.mOpacity, {1, 1, 1, 0});
        EXPECT_EQ(hall.mpRed->mRays.size(), rays);
    }
}

// A tree's leaves are cards with clear rims: the last one of a row is as bright as the first.
TEST(Transmission, ALeafBehindManyOthersIsLit) {
    const Ref<QuillmereUberShader> rim(new QuillmereUberShader), leaf(new QuillmereUberShader);
    const MapMaker maps;
    for (const auto& material : {rim, leaf}) {
        const float opacity = material == leaf ? 1 : 0;
        material->setParameter("OpacityTexture", maps.fill({opacity, opacity, opacity, 1}));
        material->setParameter("Ambient", 0.5f, 0.5f, 0.5f, 0.0f);
    }
    const ProgressiveIntegrator2D integrator;
    for (const int cards : {0, 1, 9, 60})
        for (const int gathers : {0, 1}) {
            std::vector<Pane> row = {{float(cards + 1), leaf}};
            for (int x = 1; x <= cards; ++x)
                row.push_back({float(x), rim});
            Panes panes(row);
            SetIntegrator(&panes.mContext, integrator);
            Ray ray({0, 0, 0, 1}, {1, 0, 0, 0});
            ray.setCounter(COUNT_DIFFUSE, gathers);
            panes.mContext.traceAndShade(&ray, kNoSky);
            EXPECT_NEAR(ray.mShaded.mColor.x, 0.5f, 1e-5f) << cards << ' ' << gathers;
        }
}

// Half clear panes count once each, however many there are.
TEST(Transmission, ManyPanesDarkenEvenly) {
    const Ref<QuillmereUberShader> pane(new QuillmereUberShader);
    for (const char* name : {"Diffuse", "Specular", "Reflection"})
        pane->setParameter(name, 0.0f, 0.0f, 0.0f, 0.0f);
    pane->setParameter("Transparency", 0.9f, 0.9f, 0.9f, 0.0f);
    std::vector<Pane> row;
    for (int x = 1; x <= 20; ++x)
        row.push_back({float(x), pane});
    Panes panes(row); // before a red background
    Ray ray({0, 0, 0, 1}, {1, 0, 0, 0});
    panes.mContext.traceAndShade(&ray);
    EXPECT_NEAR(ray.mShaded.mColor.x, std::pow(0.9f, 20), 1e-4f);
}

// What glass mirrors is seen before nothing as before a black wall.
TEST(Transmission, GlassIsSeenOnAnEmptyLayer) {
    for (const float alpha : {0.0f, 1.0f}) {
        Hall hall;
        makeGlass(hall.mpMaterial.get());
        Panes glassAlone({{0, hall.mpMaterial}, {5, hall.mpBlue}});
        glassAlone.mContext.mIORList.resetTo(1);
        glassAlone.mBackgrounds[0]->setParameter("Background Color", 0.0f, 0.0f, 0.0f, alpha);
        Ray ray = arriving();
        glassAlone.mContext.traceAndShade(&ray);
        const ShadedColor& seen = ray.mShaded;
        ExpectColor(seen.mColor * seen.mOpacity, {0, 0, 0.04f, 0});
        EXPECT_NEAR(seen.meanOpacity(), alpha > 0 ? 1 : 0.04f, 1e-5f);
    }
}

TEST(Reflection, IsTracedOrLookedUpInTheBackground) {
    const float4 nothing(0.0f), wall(0, 0, 0.5f, 0), background(0, 0.5f, 0, 0);
    const struct {
        bool mbTrueReflections;
        float mfReflection;
        int mnGathers, mnReflections;
        float4 mExpected;
    } cases[] = {{true, 0.5f, 0, 0, wall},        {true, 0.5f, 0, 2, wall},
                 {true, 0.5f, 0, 3, background},  {true, 0.5f, 1, 0, nothing},
                 {false, 0.5f, 0, 0, background}, {false, 0.5f, 1, 0, nothing},
                 {false, 0.0001f, 0, 0, nothing}};
    for (const auto& [traced, reflection, gathers, reflections, expected] : cases) {
        Hall hall;
        hall.mpMaterial->setParameter("TrueReflections", traced);
        hall.mpMaterial->setParameter("Reflection", reflection, reflection, reflection, 0.0f);
        Ray ray = arriving(30, 200); // panes before a mirror leave no dots in it
        ray.setCounter(COUNT_DIFFUSE, gathers);
        ray.setCounter(COUNT_REFLECTION, reflections);
        const Hall::Hit hit(hall, ray);
        ShadowOrigin origin;
        ExpectColor(hall.mpMaterial->addReflection(hall.frame(hit), &origin, false), expected);
        for (const Ray& mirrored : hall.mpBlue->mRays) {
            EXPECT_NEAR(mirrored.mDirection.x, -ray.mDirection.x, 1e-5f);
            EXPECT_EQ(mirrored.getCounter(COUNT_REFLECTION), reflections + 1);
            EXPECT_EQ(mirrored.mfWeight, 0.5f);
        }
    }
}

// Between two mirrors there would be a bright window at the end.
TEST(Reflection, TheLastMirrorShowsTheSameSkyAsTheOthers) {
    const MapMaker maps;
    const Ref<SphereMapBackground> sky(new SphereMapBackground);
    sky->setParameter("Environment Map", maps.fill({0.5f, 0.5f, 0.5f, 1}));
    sky->setParameter("Use Constant Color", false);
    sky->setParameter("Brightness", 3.0f);
    Hall hall(0, false);
    hall.mPanes.mContext.mpBackground[1] = sky.get();
    hall.mpMaterial->setParameter("TrueReflections", true);
    hall.mpMaterial->setParameter("Reflection", 1.0f, 1.0f, 1.0f, 0.0f);
    for (const int mirrors : {0, 2, 3}) {
        Ray ray = arriving();
        ray.setCounter(COUNT_REFLECTION, mirrors);
        const Hall::Hit hit(hall, ray);
        ShadowOrigin origin;
        ExpectColor(hall.mpMaterial->addReflection(hall.frame(hit), &origin, false),
                    {0.5f, 0.5f, 0.5f, 0});
    }
}

TEST(Reflection, ChromeMayHaveANormalMap) {
    const MapMaker maps;
    Hall hall;
    hall.mpMaterial->setParameter("TrueReflections", true);
    hall.mpMaterial->setParameter("Reflection", 0.8f, 0.8f, 0.8f, 0.0f);
    hall.mpMaterial->setParameter("NormalTexture", maps.fill({0.5f, 0.5f, 1, 1}));
    const Hall::Hit hit(hall, arriving());
    ShadowOrigin origin;
    ExpectColor(hall.mpMaterial->addReflection(hall.frame(hit), &origin, false), {0, 0, 0.8f, 0});
}

// A pane before a mirror, which sees itself in it three times.
TEST(Reflection, PanesAreAsBrightInMirrorsAsTheyAre) {
    const Ref<QuillmereUberShader> pane(new QuillmereUberShader), mirror(new QuillmereUberShader);
    for (const auto& [material, reflection] : {std::pair{pane, 0.5f}, {mirror, 1.0f}}) {
        for (const char* name : {"Diffuse", "Specular"})
            material->setParameter(name, 0.0f, 0.0f, 0.0f, 0.0f);
        material->setParameter("TrueReflections", true);
        material->setParameter("Reflection", reflection, reflection, reflection, 0.0f);
    }
    pane->setParameter("Transparency", 0.5f, 0.5f, 0.5f, 0.0f);
    pane->setParameter("Emissive", 1.0f, 1.0f, 1.0f, 0.0f);
    Panes panes({{0, pane}, {-1, mirror}});
    std::fill_n(panes.mContext.mpBackground, 3, nullptr);
    panes.mContext.mIORList.resetTo(1);
    constexpr int kLooks = 20'000;
    float mean = 0;
    for (int i = 0; i < kLooks; ++i) {
        Ray ray = arriving(0, 3); // so many that not all paths are mirrored again
        panes.mContext.traceAndShade(&ray, kNoSky);
        mean += ray.mShaded.mColor.x * ray.mShaded.meanOpacity() / kLooks;
    }
    const float last = 0.5f, second = 0.5f * (1 + 0.5f * last);
    EXPECT_NEAR(mean, 0.5f + 0.5f * second, 0.01f);
}

// Each both mirrors and lets through, so there are thousands of paths among a few.
TEST(Reflection, ManyMirroringPanesTakeFewRays) {
    const Ref<QuillmereUberShader> material(new QuillmereUberShader);
    material->setParameter("TrueReflections", true);
    material->setParameter("Transparency", 0.5f, 0.5f, 0.5f, 0.0f);
    std::vector<Pane> row;
    for (int i = 1; i <= 16; ++i)
        row.push_back({static_cast<float>(i), material});
    Panes panes(row);
    panes.mContext.mIORList.resetTo(1);
    constexpr int kLooks = 100;
    for (int i = 0; i < kLooks; ++i) {
        Ray ray({0, 0, 0, 1}, {1, 0, 0, 0});
        panes.mContext.traceAndShade(&ray, kNoSky);
    }
    EXPECT_LT(panes.mContext.mStats[STAT_FURTHER_RAYS] / kLooks, 1500);
}

TEST(Reflection, AShadowCatcherTakesTheMirrorImageAlone) {
    for (const bool blueWall : {true, false}) {
        Hall hall(0, blueWall);
        hall.mpMaterial->setParameter("TrueReflections", true);
        hall.mpMaterial->setParameter("Reflection", 0.1f, 0.5f, 0.1f, 0.0f);
        const Hall::Hit hit(hall, arriving());
        ShadowOrigin origin;
        const float4 seen = hall.mpMaterial->addReflection(hall.frame(hit), &origin, true);
        ExpectColor(seen, blueWall ? float4(0, 0, 1, 0.5f) : float4(0.0f));
    }
}

TEST(Reflection, TheMaterialsOwnSurroundingsComeBeforeTheScenes) {
    const MapMaker maps;
    const struct {
        bool mbBlueWall, mbTrueReflections;
        int mnDepth;
        float4 mExpected;
    } cases[] = {{true, true, 1, {0, 0, 0.5f, 0}},
                 {true, true, 2, {0.5f, 0.25f, 0, 0}},
                 {true, false, 0, {0.5f, 0.25f, 0, 0}},
                 {false, true, 0, {0.5f, 0.25f, 0, 0}}};
    for (const auto& [blueWall, traced, depth, expected] : cases) {
        Hall hall(0, blueWall);
        hall.mpMaterial->setParameter("EnvironmentTexture", maps.fill({1, 0.5f, 0, 1}));
        hall.mpMaterial->setParameter("TrueReflections", traced);
        hall.mpMaterial->setParameter("Reflection", 0.5f, 0.5f, 0.5f, 0.0f);
        Ray ray = arriving();
        ray.mnDepth = depth;
        const Hall::Hit hit(hall, ray);
        ShadowOrigin origin;
        ExpectColor(hall.mpMaterial->addReflection(hall.frame(hit), &origin, false), expected);
    }
}

TEST(Interreflection, TakesWhatTheMaterialAsksFor) {
    Hall hall;
    PhongBRDF brdf;
    brdf.mDiffuse = brdf.mSpecular = {0.5f, 0.5f, 0.5f, 1};
    brdf.mfShininess = 1000;
    const Hall::Hit hit(hall, arriving());
    const ShadingFrame frame = hall.frame(hit);
    const auto gather = [&] { return hall.mpMaterial->addInterreflection(frame, brdf); };
    MersenneTwister before = hall.mPanes.mContext.mRandom;
    ExpectColor(gather(), float4(0.0f));
    EXPECT_EQ(before.nextFloat(), hall.mPanes.mContext.mRandom.nextFloat());

    hall.mpMaterial->setParameter("Phong Inter-reflection", true);
    ExpectColor(gather(), {0, 0, 0.5f, 0}); // from the wall
    hall.mpMaterial->setParameter("Diffuse Inter-reflection", true);
    hall.mpMaterial->setParameter("Fast Diffuse Inter-reflection", true);
    ExpectColor(gather(), {0, 0, 1, 0}); // and from the background
    brdf.mDiffuse = brdf.mSpecular = {0, 0, 0, 1};
    ExpectColor(gather(), float4(0.0f));
}

// Few of the paths through a weak mirror gather light, and each of them stands for the others.
TEST(Interreflection, IsTheSameInStrongAndWeakMirrors) {
    Hall hall;
    hall.mpMaterial->setParameter("Diffuse", 1.0f, 1.0f, 1.0f, 0.0f);
    hall.mpMaterial->setParameter("Diffuse Inter-reflection", true);
    const ProgressiveIntegrator2D choices;
    hall.mPanes.mContext.mpIntegrator[2] = &choices;
    const auto seenWith = [&](float weight) {
        constexpr int kPasses = 1 << 14;
        float sum = 0;
        for (int pass = 0; pass < kPasses; ++pass) {
            Ray ray = arriving();
            ray.mfWeight = weight;
            ray.mnPass = pass;
            hall.mPanes.mContext.traceAndShade(&ray, kNoSky);
            sum += ray.mShaded.mColor.z;
        }
        return sum / kPasses;
    };
    const float expected = seenWith(1);
    EXPECT_GT(expected, 0.5f);
    for (const float weight : {4.0f, 0.5f, 0.25f, 0.1f})
        EXPECT_NEAR(seenWith(weight), expected, 0.05f) << weight;
}

// A surface looks around more than once for each sample of the image.
TEST(Interreflection, NoLookRepeatsAnother) {
    Hall hall;
    hall.mpMaterial->setParameter("Diffuse", 1.0f, 1.0f, 1.0f, 0.0f);
    hall.mpMaterial->setParameter("Diffuse Inter-reflection", true);
    constexpr int kPasses = 64;
    for (int pass = 0; pass < kPasses; ++pass) {
        Ray ray = arriving();
        ray.mnPass = pass;
        hall.mPanes.mContext.traceAndShade(&ray, kNoSky);
    }
    std::set<std::pair<float, float>> directions;
    for (const Ray& look : hall.mpBlue->mRays)
        directions.insert({look.mDirection.y, look.mDirection.z});
    EXPECT_GT(directions.size(), kPasses);
    EXPECT_EQ(directions.size(), hall.mpBlue->mRays.size());
}

// The same everywhere.
class Fog : public Volume {
public:
    Fog(const float4& colorAndDensity, bool unlit) : mSample(colorAndDensity), mbUnlit(unlit) {}
    float4 sample(const float4& point) const override {
        ++mnSamples;
        mLastPoint = point;
        return mSample;
    }
    bool isUnlit() const override { return mbUnlit; }

    mutable int64_t mnSamples = 0;
    mutable float4 mLastPoint;

private:
    const float4 mSample;
    const bool mbUnlit;
};

class Volumes : public testing::Test {
protected:
    // A grey surface, through a stretch of fog.
    ShadedColor lookThrough(const Ref<Fog>& fog, float distance = 1) {
        mSquare.mpMesh->setUserRef(fog);
        mSquare.mpInstance->setTransformer(MoveBy(0, 0, 2));
        RenderContext& context = mSquare.prepare();
        Ray ray({0.25f, 0.5f, 2 + distance, 1}, {0, 0, -1, 0});
        context.traceAndShade(&ray, kNoSky);
        HitAttributes hit;
        hit.mPosition = {0.25f, 0.5f, 2, 1};
        hit.mpLightCollection = mSquare.mpLights.get();
        if (ray.mpEntered) ray.mContaining.insert(ray.mpEntered);
        return mpMaterial->shadeVolumes({{0.5f, 0.5f, 0.5f, 0}, {1, 1, 1, 0}}, ray, hit, context);
    }

    const Ref<QuillmereUberShader> mpMaterial = new QuillmereUberShader;
    LitSquare mSquare{Ref<IShader>(new PlainShader)};
};

TEST_F(Volumes, FogAddsUpAlongTheWay) {
    const Ref<Fog> glowing(new Fog({0.5f, 0, 0, 0.2f}, true));
    ExpectNear(lookThrough(glowing).mColor, {0.6f, 0.5f, 0.5f, 0}, 1e-3f);
    EXPECT_NEAR(glowing->mnSamples, 2000, 1);
    ExpectNear(glowing->mLastPoint, {0.25f, 0.5f, 1, 1}, 1e-3f); // in the mesh's own space

    ExpectColor(lookThrough(new Fog({1, 1, 1, 0.0009f}, true)).mColor, {0.5f, 0.5f, 0.5f, 0});
    ExpectColor(lookThrough(nullptr).mColor, {0.5f, 0.5f, 0.5f, 0});
}

TEST_F(Volumes, SmokeShowsTheLightThatItScatters) {
    // So dense that each step hides what is behind it.
    const Ref<Fog> smoke(new Fog({1, 0.5f, 0, 5000}, false));
    const ShadedColor seen = lookThrough(smoke, 0.01f);
    ExpectColor(seen.mColor, {0.5f, 0.25f, 0, 0}); // the light fades to a half
    ExpectColor(seen.mOpacity, {1, 1, 1, 0});
}

TEST_F(Volumes, LongWaysEnd) {
    const Ref<Fog> thin(new Fog({0, 0, 0, 0}, true));
    lookThrough(thin, 20000);
    EXPECT_LE(thin->mnSamples, 1 << 24);
}

// A clear hull from z = 0 to 1, filled with fog that glows with 0.5 for each unit, and a pane
// across its middle. The background is black.
TEST(FilledHull, FogLiesInFrontOfEverythingInside) {
    const Ref<OwnedMesh> hull(
        new OwnedMesh({-9, -9, 1, 9, -9, 1, 0, 9, 1, -9, -9, 0, 9, -9, 0, 0, 9, 0}, //
                      {0, 1, 2, 3, 5, 4}));
    hull->setUserRef(new Fog({0.5f, 0.5f, 0.5f, 1}, true));
    const Ref<QuillmereUberShader> clear(new QuillmereUberShader), black(new QuillmereUberShader);
    clear->setParameter("Transparency", 1.0f, 1.0f, 1.0f, 1.0f);
    black->setParameter("Diffuse", 0.0f, 0.0f, 0.0f, 1.0f);
    const Ref<ConstantColorBackground> background(new ConstantColorBackground);
    background->setParameter("Background Color", 0.0f, 0.0f, 0.0f, 1.0f);

    struct {
        Ref<IShader> mpPane;
        float mfFog;
    } const cases[] = {{black, 0.25f}, {clear, 0.5f}, {nullptr, 0.5f}};
    for (const auto& [pane, fog] : cases) {
        const Ref<GeometryGroupInst> root(new GeometryGroupInst);
        root->addChild(Place(hull, clear));
        const Ref<GeometryInst> middle = Place(MakeSquare(), pane);
        middle->setTransformer(MoveBy(-0.25f, -0.25f, 0.5f));
        if (pane) root->addChild(middle);
        const Ref<Scene> scene(new Scene);
        scene->setRoot(root);
        RenderContext context;
        const ProgressiveIntegrator2D samples;
        SetIntegrator(&context, samples);
        context.mpRayQuery = scene->prepareRayQuery();
        for (const BackgroundShader*& shown : context.mpBackground)
            shown = background.get();

        Ray ray({0.1f, 0.1f, 3, 1}, {0, 0, -1, 0});
        ASSERT_TRUE(context.traceAndShade(&ray, Sky(background.get())));
        EXPECT_NEAR(ray.mShaded.mColor.y, fog, 2e-3f);
        EXPECT_FLOAT_EQ(ray.mShaded.meanOpacity(), 1);

        const Ray toLamp({0.1f, 0.1f, 0.75f, 1}, {0, 0, 1, 0}); // through the hull
        EXPECT_FLOAT_EQ(float4(context.traceTransparentShadowRay(toLamp)).x, 1);
    }
}

} // namespace
