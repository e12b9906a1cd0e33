// Glowing surfaces as lights: how triangles are found and drawn, and how much light arrives.
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "../CountingAllocator.h"
#include "../shading/ShadingParts.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/lights/mesh/MeshLight.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/rayquery/ClippingPlane.h"
#include "zyn/samplers/SphericalTriangle.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace {

using namespace ZYN;

const float4 kUp(0, 0, 1, 0);
constexpr float kGlow = 3;

class GlowingShader : public PlainShader {
public:
    GlowingShader() : PlainShader(true) {}

    ShadedColor shade(const Ray& ray, const HitAttributes&, RenderContext&) const override {
        EXPECT_EQ(ray.getKind(), RAY_EMISSION);
        ++mnGathered;
        return {{kGlow, kGlow, kGlow, 0}, {1, 1, 1, 0}};
    }
    float4 getEmission(float2, float, const HitAttributes&, RenderContext&) const override {
        ++mnEvaluations;
        return {kGlow, kGlow, kGlow, 1};
    }

    mutable std::atomic<int> mnEvaluations = 0, mnGathered = 0;
};

// A glowing unit square one unit above the place that is lit, whose corner stands right over it.
class GlowingPanel : public testing::Test {
protected:
    GlowingPanel() {
        const Ref<GeometryInst> panel = Place(mpPanel, mpShader);
        panel->setTransformer(MoveBy(0, 0, 1));
        mpScene->setRoot(panel);
        mpScene->setMeshLight(mpLight);
        mContext.mpRayQuery = mpScene->prepareRayQuery();
    }

    float4 meanLight(const PhongBRDF& brdf, bool gather, bool virtualLights) {
        return meanLight(brdf, gather, virtualLights, mPoint);
    }

    float4 meanLight(const PhongBRDF& brdf, bool gather, bool virtualLights,
                     const ShadingPoint& point) {
        mpLight->setParameter("Use Gather", gather);
        mpLight->setParameter("Use Virtual Lights", virtualLights);
        constexpr int kSamples = 40000;
        float4 sum(0.0f);
        for (int i = 0; i < kSamples; ++i) {
            const float u = mContext.nextRandom(), v = mContext.nextRandom();
            mpLight->addSampleContribution(u, v, point, brdf, {}, &sum);
        }
        return sum * (1.0f / kSamples);
    }

    // Of a unit square that is parallel to the surface, with a corner over it.
    static float viewFactor(float distance) {
        const float slope = 1 / std::sqrt(1 + distance * distance);
        return std::atan(slope) * slope / static_cast<float>(M_PI);
    }
    const float mfViewFactor = viewFactor(1);

    const Ref<OwnedMesh> mpPanel = MakeSquare(2);
    const Ref<GlowingShader> mpShader = new GlowingShader;
    const Ref<MeshLight> mpLight = new MeshLight;
    const Ref<Scene> mpScene = new Scene;
    RenderContext mContext;
    const Ray mRay;
    const HitAttributes mHit;
    const ShadingPoint mPoint = {{0, 0, 0, 1}, kUp, kUp, kUp, mRay, mHit, mContext};
};

TEST_F(GlowingPanel, LightsAMattSurfaceByItsViewFactor) {
    PhongBRDF brdf;
    brdf.mSpecular = float4(0.0f);
    for (const auto& [gather, virtualLights] :
         {std::pair{true, false}, {false, true}, {true, true}})
        EXPECT_NEAR(meanLight(brdf, gather, virtualLights).x, kGlow * mfViewFactor, 0.03f)
            << gather << virtualLights;
    EXPECT_EQ(meanLight(brdf, false, false).x, 0);

    mpShader->mnGathered = 0;
    meanLight(brdf, true, true);
    EXPECT_EQ(mpShader->mnGathered, 0) << "the panel is too far away for it";
}

// The panel fills nearly all of the sky, and one of its triangles most of it.
TEST_F(GlowingPanel, LightsWhatAlmostTouchesIt) {
    PhongBRDF brdf;
    brdf.mSpecular = float4(0.0f);
    const ShadingPoint point = mPoint.movedTo({0.3f, 0.15f, 0.99f, 1});
    EXPECT_NEAR(meanLight(brdf, true, true, point).x, kGlow, 0.04f);
    EXPECT_GT(mpShader->mnGathered, 0);
}

// Rays pass it from behind, too.
TEST_F(GlowingPanel, LightsOneSideOnlyIfItHasOne) {
    PhongBRDF brdf;
    brdf.mSpecular = float4(0.0f);
    const Ref<QuillmereUberShader> glow(new QuillmereUberShader);
    glow->setParameter("Emissive", kGlow, kGlow, kGlow, 1.0f);
    for (const bool isOneSided : {false, true})
        for (const bool isTurned : {false, true}) {
            glow->setParameter("One-Sided", isOneSided);
            const Ref<GeometryInst> panel = Place(mpPanel, glow);
            const Ref<ConstTransformer> place = MoveBy(0, 0, 1);
            place->scale(1, 1, isTurned ? -1 : 1); // a mirrored square looks the other way
            panel->setTransformer(place);
            mpScene->setRoot(panel);
            mContext.mpRayQuery = mpScene->prepareRayQuery();
            mContext.mbHasOneSidedFaces = mpScene->hasOneSidedFaces();
            const float expected = isOneSided && !isTurned ? 0 : kGlow * mfViewFactor;
            EXPECT_NEAR(meanLight(brdf, true, true).x, expected, 0.03f) << isOneSided << isTurned;
        }
}

// Smoke has no side that faces away, so only the solid angle counts.
TEST_F(GlowingPanel, LightsSmoke) {
    PhongBRDF brdf;
    brdf.mSpecular = float4(0.0f);
    constexpr float kShareOfSky = 1 / 12.0f;
    Ray ray;
    const ShadingPoint point = {mPoint.mPosition, kUp, kUp, kUp, ray, mHit, mContext};
    for (const auto& [gather, virtualLights] :
         {std::pair{true, false}, {false, true}, {true, true}}) {
        mpLight->setParameter("Use Gather", gather);
        mpLight->setParameter("Use Virtual Lights", virtualLights);
        constexpr int kTimes = 10000;
        float4 sum(0.0f);
        for (ray.mnPass = 0; ray.mnPass < kTimes; ++ray.mnPass)
            mpLight->integrate(point, brdf, true, &sum);
        EXPECT_NEAR(sum.x / kTimes, 2 * kGlow * kShareOfSky, 0.03f) << gather << virtualLights;
    }
}

// A lamp that takes over from another is aimed at as often as it deserves.
TEST(MeshLight, FollowsLampsThatChange) {
    const Ref<QuillmereUberShader> lamps[] = {new QuillmereUberShader, new QuillmereUberShader};
    const auto shine = [&](float first, float second) {
        lamps[0]->setParameter("Emissive", first, first, first, 1.0f);
        lamps[1]->setParameter("Emissive", second, second, second, 1.0f);
    };
    shine(10, 0.001f);
    const Ref<GeometryGroupInst> group(new GeometryGroupInst);
    for (int i = 0; i < 2; ++i) {
        const Ref<GeometryInst> panel = Place(MakeSquare(), lamps[i]);
        panel->setTransformer(MoveBy(i ? 2 : -3, 0, 3));
        group->addChild(panel);
    }
    const Ref<MeshLight> light(new MeshLight);
    light->setParameter("Use Gather", false);
    const Ref<Scene> scene(new Scene);
    scene->setRoot(group);
    scene->setMeshLight(light);
    RenderContext context;
    const Ray ray;
    const HitAttributes hit;
    const ShadingPoint point = {{0, 0, 0, 1}, kUp, kUp, kUp, ray, hit, context};
    const auto countHits = [&] {
        context.mpRayQuery = scene->prepareRayQuery();
        int bright = 0;
        for (int i = 0; i < 1000; ++i)
            bright += light->illuminate(context.nextRandom(), 0.5f, point, 1).mColor.x > 0.01f;
        return bright;
    };
    EXPECT_GT(countHits(), 990);
    shine(0.001f, 10);
    EXPECT_GT(countHits(), 990);
}

TEST_F(GlowingPanel, IsDarkWhereItIsCutAway) {
    const Ref<ClippingPlane> cut(new ClippingPlane);
    cut->setParameter("Plane Equation", 0.0f, 0.0f, -1.0f, 0.5f); // below the panel
    mContext.mpClipper = cut.get();
    PhongBRDF brdf;
    brdf.mSpecular = float4(0.0f);
    EXPECT_EQ(meanLight(brdf, true, true).x, 0);
    mContext.mbClipsOnlyView = true;
    EXPECT_NEAR(meanLight(brdf, true, true).x, kGlow * mfViewFactor, 0.03f);
}

TEST_F(GlowingPanel, ShowsInHighlights) {
    PhongBRDF brdf;
    brdf.mDiffuse = float4(0.0f);
    brdf.mSpecular = float4(1.0f);
    brdf.mfShininess = 10;
    double expected = 0; // the highlight's mean over the panel
    constexpr int kSteps = 200;
    for (int i = 0; i < kSteps * kSteps; ++i) {
        const double x = (i % kSteps + 0.5) / kSteps, y = (i / kSteps + 0.5) / kSteps;
        const double cosine = 1 / std::sqrt(1 + x * x + y * y);
        expected += 11 * std::pow(cosine, 10 + 3) / (2 * M_PI * kSteps * kSteps);
    }
    for (const auto& [gather, virtualLights] :
         {std::pair{true, false}, {false, true}, {true, true}}) {
        const float light = meanLight(brdf, gather, virtualLights).x;
        EXPECT_NEAR(light, expected * kGlow, 0.03f * kGlow * expected) << gather << virtualLights;
    }
    mpLight->setParameter("Evaluate Highlights", false);
    EXPECT_EQ(meanLight(brdf, true, true).x, 0);
}

// First a hidden panel, then one whose back is culled too.
TEST_F(GlowingPanel, LosesNothingWhereGatherRaysFindLess) {
    PhongBRDF brdf;
    brdf.mSpecular = float4(0.0f);
    const std::vector<uint32_t> hidden(8, FACE_HIDDEN);
    mpPanel->setFaceStream(FACE_FLAGS, 1, UINT, hidden.data());
    mpPanel->touch();
    mContext.mpRayQuery = mpScene->prepareRayQuery();
    const ShadingPoint near = mPoint.movedTo({0, 0, 0.7f, 1}); // both estimators work here
    const float expected = kGlow * viewFactor(0.3f);
    EXPECT_NEAR(meanLight(brdf, true, false, near).x, expected, 0.03f);
    EXPECT_NEAR(meanLight(brdf, true, true, near).x, expected, 0.03f);

    mContext.mbBackfaceCulling = true;
    EXPECT_EQ(meanLight(brdf, true, false, near).x, 0);
    EXPECT_NEAR(meanLight(brdf, true, true, near).x, expected, 0.03f);
}

// From close above the middle of a large face, directions that only its smooth normal sees lead
// down to the face itself: a lone bright sample there is a dot in the picture.
TEST(MeshLight, DoesNotShineOnTheFaceThatGlows) {
    const Ref<OwnedMesh> face(new OwnedMesh({-9, -9, 0, 9, -9, 0, 0, 9, 0}, {0, 1, 2}));
    const Ref<MeshLight> light(new MeshLight);
    const Ref<Scene> scene(new Scene);
    scene->setRoot(Place(face, Ref<IShader>(new GlowingShader)));
    scene->setMeshLight(light);
    RenderContext context;
    context.mpRayQuery = scene->prepareRayQuery();
    Ray ray({0, 0, 1, 1}, {0, 0, -1, 0});
    context.traceClosest(&ray);
    ASSERT_TRUE(ray.mpHit);

    const float4 smooth = normalize(float4(0.1f, 0, 1, 0));
    const HitAttributes hit;
    const ShadingPoint point = {{0, 0, 0.01f, 1}, smooth, kUp, kUp, ray, hit, context};
    for (int i = 0; i < 2000; ++i)
        for (const int estimator : {0, 1})
            ASSERT_EQ(
                light->illuminate(context.nextRandom(), context.nextRandom(), point, estimator)
                    .mColor.x,
                0);
}

TEST_F(GlowingPanel, IsEvaluatedOnceForAllThreads) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([this] {
            RenderContext context;
            const ShadingPoint point = {mPoint.mPosition, kUp, kUp, kUp, mRay, mHit, context};
            mpLight->illuminate(0, 0, point, 1);
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_LE(mpShader->mnEvaluations, 8 * 100 + 8); // 8 triangles, and a sample for each thread
}

TEST_F(GlowingPanel, GivesNoLightOnceItIsGone) {
    EXPECT_FALSE(mpLight->isCulled(mPoint));
    mpScene->setRoot(Place(MakeSquare(), Ref<IShader>(new PlainShader)));
    mContext.mpRayQuery = mpScene->prepareRayQuery();
    EXPECT_TRUE(mpLight->isCulled(mPoint));
    for (int index : {0, 1})
        EXPECT_EQ(mpLight->illuminate(0, 0, mPoint, index).mColor.x, 0);
}

// A client may put the mesh lights of all its scenes into one collection, or one into all scenes.
TEST_F(GlowingPanel, ShinesInItsOwnSceneOnly) {
    const Ref<Scene> other(new Scene);
    other->setRoot(Place(MakeSquare(), mpShader));
    RenderContext context;
    context.mpRayQuery = other->prepareRayQuery();
    const ShadingPoint there = {mPoint.mPosition, kUp, kUp, kUp, mRay, mHit, context};
    EXPECT_TRUE(mpLight->isCulled(there));
    EXPECT_FALSE(mpLight->isCulled(mPoint));

    other->setMeshLight(mpLight);
    context.mpRayQuery = other->prepareRayQuery();
    EXPECT_FALSE(mpLight->isCulled(there));
    EXPECT_TRUE(mpLight->isCulled(mPoint));
    mContext.mpRayQuery = mpScene->prepareRayQuery(); // each has its own triangles again
    EXPECT_FALSE(mpLight->isCulled(mPoint));
}

TEST(MeshLightTree, FindsTrianglesByTheirIdsAfterSorting) {
    float4 corners[7];
    for (int i = 0; i < 7; ++i)
        corners[i] = {i % 2 ? 5.0f - i : 5.0f + i, i % 3 * 0.1f, 0, 1};
    MeshLightTree tree;
    for (uint32_t i = 0; i < 5; ++i)
        EXPECT_EQ(tree.addTriangle({{&corners[i], &corners[i + 1], &corners[i + 2]}, nullptr, i}),
                  int32_t(i));
    tree.rebuildIfDirty();
    for (int32_t id = 0; id < 5; ++id) {
        const MeshLightNode* triangle = tree.findTriangle(id);
        ASSERT_TRUE(triangle);
        EXPECT_EQ(triangle->mnFace, uint32_t(id));
        EXPECT_EQ(&tree.getTriangle(triangle->mnLeaf), triangle);
    }
    // Three of the five lie under the first child.
    for (int32_t leaf : {4, 7, 8, 5, 6})
        EXPECT_TRUE(tree.isLeaf(leaf)) << leaf;
    // Along x the triangles reach to 11, and those of the first child to 9.
    const auto overlaps = [&tree](int32_t branch, float low) {
        return tree.overlapsBox(branch, {{low, 0, 0, 1}, {20, 1, 1, 1}});
    };
    EXPECT_TRUE(overlaps(MeshLightTree::kRoot, 11)) << "they touch";
    EXPECT_FALSE(overlaps(MeshLightTree::kRoot, 11.5f));
    EXPECT_TRUE(overlaps(2, 9.5f));
    EXPECT_FALSE(overlaps(1, 9.5f));
    EXPECT_FALSE(tree.findTriangle(-1));
    EXPECT_FALSE(tree.findTriangle(5));
    tree.clear();
    EXPECT_FALSE(tree.findTriangle(0));
}

// A scene lets go of its light when it is dropped, when nobody could handle a failure.
TEST(MeshLight, IsClearedWithoutNewMemory) {
    const float4 corners[] = {{0, 0, 0, 1}, {1, 0, 0, 1}, {0, 1, 0, 1}};
    CountingAllocator memory;
    {
        MeshLight light;
        light.addTriangle(0, &corners[0], &corners[1], &corners[2], nullptr);
        memory.mnRefuseAfter = 0;
        EXPECT_FALSE(light.rebuildIfDirty());
        memory.mnRefuseAfter = -1;

        light.addTriangle(0, &corners[0], &corners[1], &corners[2], nullptr);
        EXPECT_TRUE(light.rebuildIfDirty());
        memory.mnRefuseAfter = 0;
        light.clear();
        EXPECT_EQ(memory.mnRefuseAfter, 0); // nobody asked
        memory.mnRefuseAfter = -1;
    }
    EXPECT_TRUE(memory.mBlocks.empty());
}

TEST(MeshLightGrid, DrawsTrianglesByTheirShareOfTheLight) {
    const GlowingShader shader;
    class FlatPreShader : public PreShader {
        using PreShader::PreShader;
        void preShade(uint32_t, const float4&, const float4&, HitAttributes*) const override {}
    };
    const FlatPreShader preShader(&shader, nullptr);
    const float4 origin(0, 0, 0, 1), x(1, 0, 0, 1),
        ends[] = {{0, 1, 0, 1}, {0, 2, 0, 1}, {0, 5, 0, 1}};
    MeshLightTree tree;
    for (const float4& end : ends)
        tree.addTriangle({{&origin, &x, &end}, &preShader, 0});
    tree.rebuildIfDirty();

    MeshLightGrid grid(tree);
    grid.setSceneBounds({{0, 0, 0, 1}, {1, 5, 0, 1}}); // flat
    grid.setGridResolution(2, 2, 1);
    RenderContext context;
    for (const float4& position : {origin, float4(1, 5, 0, 1), float4(9, 9, 9, 1)}) {
        int counts[3] = {};
        for (int i = 0; i < 8000; ++i) {
            float probability, u = (i + 0.5f) / 8000;
            const MeshLightNode* triangle =
                grid.chooseTriangle(position, context, &u, &probability);
            ASSERT_TRUE(triangle);
            ASSERT_EQ(probability, grid.getProbability(*triangle, position, context));
            ASSERT_NEAR(probability, triangle->getArea() / 4, 1e-5f);
            // What is left of an even coordinate is even on each triangle.
            EXPECT_NEAR(u, (counts[triangle->mnId]++ + 0.5f) / (probability * 8000), 2e-3f);
        }
        EXPECT_NEAR(counts[0], 1000, 1);
        EXPECT_NEAR(counts[1], 2000, 1);
        EXPECT_NEAR(counts[2], 5000, 1);
    }
}

TEST(SphericalTriangle, IsSampledEvenly) {
    const float4 x(10, 0, 0, 1), y(0, 2, 0, 1), z(0, 0, 0.1f, 1), centre(0, 0, 0, 1);
    const float4* octant[] = {&x, &y, &z};
    float4 sum(0.0f);
    constexpr int kSteps = 100;
    for (int i = 0; i < kSteps * kSteps; ++i) {
        TrianglePlace place;
        const float u = (i % kSteps + 0.5f) / kSteps, v = (i / kSteps + 0.5f) / kSteps;
        ASSERT_NEAR(SampleSphericalTriangle(octant, centre, u, v, &place), 0.25f, 1e-6f);
        const float4 expected = x * place.mWeights.x + y * place.mWeights.y +
                                z * (1 - place.mWeights.x - place.mWeights.y);
        ASSERT_NEAR(length(centre + place.mDirection * place.mfDistance - expected), 0, 1e-5f);
        sum += place.mDirection;
    }
    for (int axis = 0; axis < 3; ++axis) // an octant's mean direction
        EXPECT_NEAR(sum[axis] / (kSteps * kSteps), 0.5f, 1e-3f);

    TrianglePlace place;
    const float4 inPlane(3, 3, 0, 1);
    const float4* flat[] = {&x, &y, &inPlane};
    EXPECT_EQ(SampleSphericalTriangle(flat, centre, 0.5f, 0.5f, &place), 0);
}

// Its corners lie in almost the same direction.
TEST(SphericalTriangle, IsSampledEvenlyWhenItIsAGrainFarAway) {
    const float4 a(100, 0, 0, 1), b(100.01f, 0.001f, 0, 1), c(100.01f, 0, 0.001f, 1);
    const float4 centre(0, 0, 0, 1), *grain[] = {&a, &b, &c};
    constexpr float kFraction = 5e-7f / (100 * 100) / (2 * kPi);
    for (const float v : {1e-6f, 0.3f, 0.9999f}) {
        TrianglePlace place;
        const float fraction = SampleSphericalTriangle(grain, centre, 0.5f, v, &place);
        EXPECT_NEAR(fraction / kFraction, 1, 1e-3f);
        EXPECT_NEAR(place.mWeights.x, std::sqrt(v) / 2, 1e-4f);
        EXPECT_NEAR(place.mWeights.y, 1 - std::sqrt(v), 1e-4f);
    }
}

} // namespace
