// One ray and what it sees: surfaces, and the background that answers a miss.
#include <gtest/gtest.h>

#include "Panes.h"
#include "zyn/backgrounds/ConstantColorBackground.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/rayquery/Clipper.h"
#include "zyn/shaders/QuillmereUnshadedColorShader.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"

namespace {

using namespace ZYN;

// Its red channel names it; green is 1 for a ray that wants the raw colour.
class NamedBackground : public BackgroundShader {
public:
    explicit NamedBackground(float name) : mfName(name) {}
    ShadedColor shadeDirection(const Ray& ray) const override {
        return {mfName, ray.mbRawBackground ? 1.0f : 0.0f, 0, 1, 1, 1};
    }
    ShadedColor shadeReflection(const float4&, bool) const override { return {}; }

private:
    const float mfName;
};

TEST(RayCasting, OnlyAMirroredPathSeesItsOwnBackground) {
    const Ref<NamedBackground> backgrounds[] = {new NamedBackground(0), new NamedBackground(1),
                                                new NamedBackground(3)};
    RenderContext context;
    const struct {
        uint32_t mnReflections;
        const BackgroundShader* mpOwn;
        float mfSeen, mfRaw;
    } cases[] = {
        {0, backgrounds[2].get(), 0, 0}, {1, backgrounds[2].get(), 3, 0}, {1, nullptr, 1, 1}};
    // First without any background in the context, where there is nothing to see.
    for (const bool exist : {false, true}) {
        for (int i = 0; exist && i < 2; ++i)
            context.mpBackground[i] = backgrounds[i].get();
        for (const auto& [reflections, own, seen, raw] : cases) {
            Ray ray({0, 0, 0, 1}, {1, 0, 0, 0});
            ray.setCounter(COUNT_REFLECTION, reflections);
            ray.mpBackground = own;
            EXPECT_FALSE(context.traceAndShade(&ray));
            const bool isShown = exist || (own && reflections > 0);
            EXPECT_EQ(ray.mShaded.isOpaque(), isShown);
            EXPECT_EQ(ray.mShaded.mColor.x, isShown ? seen : 0);
            EXPECT_EQ(ray.mShaded.mColor.y, isShown ? raw : 0);
            EXPECT_EQ(ray.mfTMin, 0);
            EXPECT_EQ(ray.mfTMax, 1e12f);
        }
    }
}

TEST(RayCasting, AChildRayGoesOnForItsPixelFromTheHit) {
    const TransformedGeometry fog;
    Ray parent({0, 0, 0, 1}, {0, 0, 2, 0});
    parent.mnPixelX = 5;
    parent.mfDispersionSample = 0.5f;
    parent.mfTMax = 3;
    parent.mfFootprintBase = 1;
    parent.mfFootprintSpread = 2;
    parent.mpEntered = &fog;
    const Ray child(parent, parent.hitPoint(), {0, 0, 1, 0});
    EXPECT_EQ(child.mnPixelX, 5u);
    EXPECT_EQ(child.mfDispersionSample, 0.5f);
    EXPECT_EQ(child.mnDepth, 1);
    EXPECT_EQ(child.footprintAt(2), 9); // its direction is half as long
    EXPECT_TRUE(!child.mContaining.empty() && !child.mpEntered);
    EXPECT_GT(child.mDirection.x, 0); // or the tree walks would divide by it
}

TEST(RayCasting, NearestSurfaceWinsAndIsPassedOverAfterwards) {
    const Ref<QuillmereUnshadedColorShader> red(new QuillmereUnshadedColorShader),
        blue(new QuillmereUnshadedColorShader);
    red->setParameter("ConstantColor", 1.0f, 0.0f, 0.0f, 1.0f);
    blue->setParameter("ConstantColor", 0.0f, 0.0f, 1.0f, 1.0f);
    LitSquare square(red);
    RenderContext& context = square.prepare();

    Ray ray = LitSquare::rayFrom(1);
    EXPECT_TRUE(context.traceAndShade(&ray));
    EXPECT_EQ(ray.mShaded.mColor.x, 1);
    EXPECT_FLOAT_EQ(ray.mfTMax, 1);
    EXPECT_EQ(ray.mfTMin, 0);
    const Ray onwards(ray, ray.hitPoint() + float4(0, 0, 1e-3f, 0), ray.mDirection);
    Ray child = onwards;
    EXPECT_FALSE(context.traceAndShade(&child, kNoSky));

    // A sphere behind the square doesn't change the picture, and one in front of it does.
    for (const float height : {-0.5f, 0.5f}) {
        const Ref<PrimitiveCollection> spheres(new PrimitiveCollection);
        spheres->beginPrimitives();
        spheres->registerShader(7, blue);
        spheres->setCurrentShaderID(7);
        PathPoint point;
        point.mPosition[0] = 0.25f;
        point.mPosition[1] = 0.5f;
        point.mPosition[2] = height;
        point.mfRadius = 0.25f;
        spheres->addSphere(point);
        spheres->endPrimitives();
        context.mpPrimitives = spheres.get();
        ray = LitSquare::rayFrom(1);
        EXPECT_TRUE(context.traceAndShade(&ray, kNoSky));
        EXPECT_EQ(ray.mShaded.mColor.z, height > 0 ? 1 : 0);
        EXPECT_FLOAT_EQ(ray.mfTMax, height > 0 ? 0.25f : 1);
    }
}

// Lines and dots in bright colours don't light the walls that they are drawn on.
TEST(RayCasting, SurfacesTakeNoLightFromMarks) {
    LitSquare square(new QuillmereUnshadedColorShader);
    RenderContext& context = square.prepare();
    for (const bool gathers : {false, true}) {
        Ray ray = LitSquare::rayFrom(1);
        ray.setCounter(COUNT_DIFFUSE, gathers);
        ASSERT_TRUE(context.traceAndShade(&ray, kNoSky));
        EXPECT_EQ(ray.mShaded.mColor.x, gathers ? 0 : 1);
    }
}

// A mesh that is covered with them is a long way to look along.
TEST(RayCasting, AnyNumberOfMarksLetsLightThrough) {
    const Ref<QuillmereUnshadedColorShader> color(new QuillmereUnshadedColorShader);
    color->setParameter("ConstantColor", 0.0f, 0.0f, 0.0f, 0.001f);
    const Ref<PrimitiveCollection> dots(new PrimitiveCollection);
    dots->beginPrimitives();
    dots->registerShader(0, color);
    dots->setCurrentShaderID(0);
    for (int i = 1; i <= 1000; ++i)
        dots->addSphere({.mPosition = {float(i), 0, 0}, .mfRadius = 0.25f});
    dots->endPrimitives();
    const Ref<QuillmereUberShader> wall(new QuillmereUberShader);
    wall->setParameter("Ambient", 0.5f, 0.5f, 0.5f, 0.0f);
    Panes panes({{1001, wall}});
    panes.mContext.mpPrimitives = dots.get();
    for (const bool gathers : {false, true}) {
        Ray ray({0, 0, 0, 1}, {1, 0, 0, 0});
        ray.setCounter(COUNT_DIFFUSE, gathers);
        panes.mContext.traceAndShade(&ray, kNoSky);
        const float passed = gathers ? 1 : std::pow(0.999f, 2000.0f); // each has two sides
        EXPECT_NEAR(ray.mShaded.mColor.x, 0.5f * passed, 1e-3f);
    }
}

TEST(RayCasting, MirroredRaysDoNotMeetTheBallThatTheyLeave) {
    const Ref<PrimitiveCollection> balls(new PrimitiveCollection);
    balls->beginPrimitives();
    balls->addSphere({.mPosition = {5, 0, 0}, .mfRadius = 1});
    balls->endPrimitives();
    RenderContext context;
    context.mpPrimitives = balls.get();
    for (const bool useStack : {false, true}) {
        context.mSettings.mbUseStack = useStack;
        for (int i = 0; i < 100; ++i) {
            Ray ray({0, 0, 0, 1}, {1, 0.001f * i, 0.0007f * i, 0});
            ASSERT_TRUE(context.traceAndShade(&ray, kNoSky));
            Ray mirrored(ray, ray.hitPoint(), ray.hitPoint() - float4(5, 0, 0, 1));
            EXPECT_FALSE(context.traceAndShade(&mirrored, kNoSky)) << i;
        }
    }
}

// A dense surface is closed by many faces at small angles, and points on it are rounded.
TEST(RayCasting, MirroredRaysDoNotMeetNeighbouringFacesFarFromTheOrigin) {
    constexpr int kCells = 200;
    const Ref<OwnedMesh> hill = MakeSquare(kCells);
    for (size_t i = 0; i < hill->mPositions.size(); i += 3) {
        const float x = hill->mPositions[i] - 0.5f, y = hill->mPositions[i + 1] - 0.5f;
        hill->mPositions[i + 2] = -x * x - y * y;
    }
    const Ref<GeometryInst> instance = Place(hill, Ref<IShader>(new PlainShader));
    instance->setTransformer(MoveBy(10'000, 0, 0));
    const Ref<Scene> scene(new Scene);
    scene->setRoot(instance);
    RenderContext context;
    context.mpRayQuery = scene->prepareRayQuery();
    for (int i = 0; i < 5000; ++i) {
        const float4 aim(10'000.1f + i % 71 * 0.01f, 0.1f + i / 71 * 0.01f, -0.1f, 1);
        Ray ray(aim + float4(1, 1, 0.5f, 0), {-1, -1, -0.5f, 0});
        if (!context.traceAndShade(&ray, kNoSky)) continue;
        Ray mirrored(ray, ray.hitPoint(), {-1, -1, 2, 0});
        ASSERT_FALSE(context.traceAndShade(&mirrored, kNoSky)) << i;
    }
}

// Cuts away what is nearer than 2.
class NearCut : public Clipper {
public:
    bool clipRay(Ray* ray) const override {
        ray->mfTMin = 2;
        return false;
    }
    void clipRayPacket4(RayPacket4*) const override {}
    bool isInside(const float4&) const override { return true; }
    uint32_t classifyTriangle(const float4&, const float4&, const float4&) const override {
        return 7;
    }
};

TEST(RayCasting, ClippedSurfacesAreNotSeen) {
    LitSquare square(new QuillmereUnshadedColorShader);
    RenderContext& context = square.prepare();
    const Ref<NearCut> clipper(new NearCut);
    context.mpClipper = clipper.get();
    Ray ray = LitSquare::rayFrom(1);
    EXPECT_FALSE(context.traceAndShade(&ray, kNoSky));
    ray = LitSquare::rayFrom(3);
    ray.setLine(ray.mOrigin, {0, 0, -1, 0});
    EXPECT_TRUE(context.traceAndShade(&ray, kNoSky));
}

} // namespace
