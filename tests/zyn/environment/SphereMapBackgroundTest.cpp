#include "zyn/backgrounds/SphereMapBackground.h"

#include <gtest/gtest.h>

#include "../CountingAllocator.h"
#include "../PaintedMap.h"
#include "../TraceRecorder.h"
#include "zyn/backgrounds/EnvironmentMapBackground.h"
#include "zyn/ray/Ray.h"

namespace {

using namespace ZYN;

constexpr float kIdentity[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// Red and green are the coordinate in the map, blue stays 0.
float4 PaintCoordinates(float u, float v) { return {u, v, 0, 1}; }

void ExpectColor(const ShadedColor& seen, float r, float g, float b, float tolerance = 1e-3f) {
    EXPECT_NEAR(seen.mColor.x, r, tolerance);
    EXPECT_NEAR(seen.mColor.y, g, tolerance);
    EXPECT_NEAR(seen.mColor.z, b, tolerance);
    EXPECT_EQ(seen.mColor.w, 0);
    EXPECT_TRUE(seen.isOpaque());
}

class SphereMap : public testing::Test {
protected:
    // A background whose map isn't turned.
    void show(const Ref<ITexture2D>& map) {
        set("EnvironmentTransform", kIdentity, 16);
        set("Use Constant Color", false);
        set("Environment Map", map);
    }
    void set(const char* name, const auto&... values) {
        EXPECT_TRUE(mpBackground->setParameter(name, values...));
    }
    ShadedColor look(float x, float y, float z) const {
        return mpBackground->shadeDirection(Ray({0, 0, 0, 1}, {x, y, z, 0}));
    }

    MapMaker mMaps;
    Ref<SphereMapBackground> mpBackground = new SphereMapBackground;
};

TEST_F(SphereMap, IsGreyUntilItMayShowItsMap) {
    EXPECT_EQ(mpBackground->getParameterCount(), 274);
    EXPECT_EQ(mpBackground->findParameter("Environment Map 255"), 271);
    EXPECT_TRUE(mpBackground->supportsImportanceSampling());
    set("Environment Map", mMaps.make(256, 128, PaintCoordinates));
    EXPECT_TRUE(mpBackground->isConstant());
    ExpectColor(look(0, 0, 1), 0.7f, 0.7f, 0.7f);
    set("Use Constant Color", false);
    EXPECT_FALSE(mpBackground->isConstant());
    EXPECT_GT(look(0, 0, 1).mColor.y, 0.98f); // up is the last row
}

// Each way to hold the surroundings in an image, and where it shows some directions.
TEST_F(SphereMap, Mappings) {
    show(mMaps.make(256, 128, PaintCoordinates));
    const struct {
        bool ball, probe;
        float4 direction;
        float u, v;
    } cases[] = {
        {false, false, {0, 0, 5, 0}, 0.5f, 0.5f},     {false, false, {1, 0, 0, 0}, 0.75f, 0.5f},
        {false, false, {0, 0.8f, -0.6f, 0}, 0, 0.2f}, {true, false, {0, 0, -1, 0}, 0.5f, 0.5f},
        {true, false, {-1, 0, 0, 0}, 0.854f, 0.5f},   {true, true, {0, 0, -3, 0}, 0.5f, 0.5f},
        {true, true, {-1, 0, 0, 0}, 0.75f, 0.5f},     {true, true, {0, 1, 0, 0}, 0.5f, 0.25f},
    };
    for (const auto& c : cases) {
        set("Is a Mirror Ball", c.ball);
        set("Mirror Ball is a Light Probe", c.probe);
        const ShadedColor seen = look(c.direction.x, c.direction.y, c.direction.z);
        // Next to the seam the colours of both edges mix.
        if (c.u > 0) {
            EXPECT_NEAR(seen.mColor.x, c.u, 0.01);
        }
        EXPECT_NEAR(seen.mColor.y, c.v, 0.01);
        const ShadedColor reflected = mpBackground->shadeReflection(c.direction, false);
        EXPECT_NEAR(reflected.mColor.y, c.v, 0.01);
    }
}

TEST_F(SphereMap, NothingIsPinkAroundTheCentreOfAProbe) {
    show(mMaps.make(256, 128, PaintCoordinates));
    set("Is a Mirror Ball", true);
    set("Mirror Ball is a Light Probe", true);
    for (int i = 0; i < 1000; ++i) {
        const float x = std::sin(i * 0.37f) * 1e-3f, y = std::cos(i * 0.61f) * 1e-3f;
        ASSERT_LT(look(x, y, -1).mColor.x, 0.6f);
    }
}

TEST_F(SphereMap, PicturesArePinnedToTheScreen) {
    show(mMaps.make(256, 128, PaintCoordinates));
    set("Is a Regular Image", true);
    Ray ray({0, 0, 0, 1}, {0, 0, 1, 0});
    ray.mFilmPosition = {0.25f, 0.25f, 0, 0};
    ExpectColor(mpBackground->shadeDirection(ray), 0.25f, 0.75f, 0, 0.01f);
    ray.incrementCounter(COUNT_DIFFUSE);
    EXPECT_TRUE(mpBackground->shadeDirection(ray).isTransparent());

    ray.setCounter(COUNT_DIFFUSE, 0);
    const float corners[] = {-1, 1, 0, 0, 1, 0};
    set("Corner UVs", corners, 6);
    EXPECT_TRUE(mpBackground->shadeDirection(ray).isTransparent());
}

TEST_F(SphereMap, PicturesShineAndAreMirroredAsIfTheyLayAllAround) {
    set("Derive Spherical Harmonics From Image", false);
    set("Is a Regular Image", true);
    show(mMaps.make(256, 128, PaintCoordinates));
    EXPECT_GT(mpBackground->shadeReflection({0, -1, 0, 0}, false).mColor.y, 0.98f);
    EXPECT_LT(mpBackground->shadeReflection({0, 1, 0, 0}, false).mColor.y, 0.02f);
    mpBackground->deriveSphericalHarmonics();
    EXPECT_GT(mpBackground->getDiffuseColor({0, -1, 0, 0}).mColor.y, 0.5f);
}

TEST_F(SphereMap, PicturesBecomeALightWhenTheyLieAllAround) {
    set("Derive Spherical Harmonics From Image", false);
    set("Is a Regular Image", true);
    show(mMaps.make(256, 128, PaintCoordinates));
    EXPECT_FALSE(mpBackground->supportsImportanceSampling());
    EXPECT_GT(mpBackground->shadeDirection(Ray({0, 0, 0, 1}, {0, 0, 1, 0})).mColor.y, 0.98f);
    set("Is a Regular Image", false);
    EXPECT_TRUE(mpBackground->supportsImportanceSampling());
    EXPECT_GT(mpBackground->sampleDiffuse(0.5f, 0.5f, {0, -1, 0, 0}).mfWeight, 0);
}

TEST_F(SphereMap, ColorsOfTheParameters) {
    show(mMaps.make(256, 128, [](float, float v) { return float4(0.2f, 0.4f, 0.6f, v > 0.5f); }));
    set("Background Color", 1.0f, 0.0f, 0.0f, 1.0f);
    set("Brightness", 2.0f);
    set("ColorAdd", 0.1f, 0.0f, 0.0f, 0.0f);
    mpBackground->setTint({1, 0.5f, 1, 1, 1, 1});
    ExpectColor(look(0, -1, 1), 0.6f, 0.4f, 1.2f);
    ExpectColor(look(0, 1, 1), 2, 0, 0); // behind a texel without opacity
    ExpectColor(mpBackground->shadeReflection({0, -1, 1, 0}, true), 0.3f, 0.4f, 0.6f);

    Ray ray({0, 0, 0, 1}, {0, -1, 1, 0});
    ray.mbRawBackground = true;
    ExpectColor(mpBackground->shadeDirection(ray), 0.3f, 0.4f, 0.6f);
}

TEST_F(SphereMap, ARepaintedMapShedsItsNewLight) {
    float red = 0.25f;
    const Ref<ITexture2D> map =
        mMaps.make(64, 32, [&red](float, float) { return float4(red, 0, 0, 1); });
    show(map);
    const float4 up(0, 1, 0, 0);
    EXPECT_NEAR(mpBackground->getDiffuseColor(up).mColor.x, 0.25f, 0.01f);
    red = 0.75f;
    map->clearCachedTiles(0, 0, 64, 32);
    mpBackground->prepare();
    EXPECT_NEAR(mpBackground->getDiffuseColor(up).mColor.x, 0.75f, 0.02f);
    EXPECT_NEAR(mpBackground->shadeReflection(up, false).mColor.x, 0.75f, 0.01f);
}

TEST_F(SphereMap, ViewsWithMapsOfTheirOwn) {
    const auto plain = [](float r) { return [r](float, float) { return float4(r, 0, 0, 1); }; };
    show(mMaps.make(64, 32, plain(0.25f)));
    set("Environment Map 3", mMaps.make(64, 32, plain(0.5f)));
    set("Environment Map 16", mMaps.make(64, 32, plain(0.75f)));
    const struct {
        int view;
        float red;
    } cases[] = {{-1, 0.25f}, {0, 0.25f}, {3, 0.5f}, {16, 0.25f}};
    for (const auto& c : cases) {
        Ray ray({0, 0, 0, 1}, {0, 0, 1, 0});
        ray.mnView = c.view;
        EXPECT_NEAR(mpBackground->shadeDirection(ray).mColor.x, c.red, 1e-3) << c.view;
    }
}

TEST_F(SphereMap, DirectionsThatAreNone) {
    show(mMaps.make(64, 32, PaintCoordinates));
    TraceRecorder trace;
    mpBackground->shadeReflection(float4(0.0f), false);
    EXPECT_NE(trace.text().find("The direction has no length"), std::string::npos);
    set("Is a Mirror Ball", true);
    ExpectColor(mpBackground->shadeReflection({NAN, 0, 0, 0}, false), 1, 20 / 255.0f, 147 / 255.0f);
    EXPECT_NE(trace.text().find("The texture coordinate isn't finite"), std::string::npos);
}

// Every kind of sample, averaged, must give the integral of the light that it stands for.
TEST_F(SphereMap, SampleWeightsMakeUpForTheChoice) {
    constexpr int kWidth = 256, kHeight = 128, kSide = 96;
    show(mMaps.make(kWidth, kHeight, PaintSky));
    const float turned[] = {0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 0, 0, 0, 0, 1};
    set("EnvironmentTransform", turned, 16);
    ASSERT_TRUE(mpBackground->supportsImportanceSampling());

    const float4 normals[] = {{1, 0, 0, 0}, {0, -0.6f, 0.8f, 0}};
    const float4 axis = {0.6f, 0, 0.8f, 0};
    constexpr float kExponent = 12;
    for (const float4& normal : normals) {
        double exact[4] = {}, estimate[4] = {};
        for (int i = 0; i < kWidth * kHeight; ++i) {
            const float u = (i % kWidth + 0.5f) / kWidth, v = (i / kWidth + 0.5f) / kHeight;
            const float4 inMap = MapDirection(u, v);
            const float4 direction = {inMap.y, inMap.z, inMap.x, 0};
            const double light = PaintSky(u, v).x * 2 * M_PI * std::sin(v * M_PI);
            const double cosine = std::max(Dot3(direction, normal), 0.0f);
            const double highlight =
                std::pow(std::max(Dot3(direction, axis), 0.0f), kExponent) * (kExponent + 2) / 2;
            exact[0] += light * cosine;
            exact[1] += cosine > 0 ? light : 0;
            exact[2] += light * highlight;
            exact[3] += cosine > 0 ? 1.5 * light * (0.7 * cosine + 0.3 * highlight) : 0;
        }
        for (int i = 0; i < kSide * kSide; ++i) {
            const float u = (i % kSide + 0.5f) / kSide, v = (i / kSide + 0.5f) / kSide;
            const auto add = [&](int kind, const DrawnDirection& drawn) {
                EXPECT_NEAR(length(drawn.mDirection), 1, 1e-4);
                estimate[kind] += drawn.mfWeight *
                                  mpBackground->shadeReflection(drawn.mDirection, false).mColor.x;
            };
            add(0, mpBackground->sampleDiffuse(u, v, normal));
            add(1, mpBackground->sampleRadiance(u, v, normal));
            add(2, mpBackground->samplePhong(u, v, axis, kExponent));
            add(3, mpBackground->sampleMaterial(u, v, normal, axis, kExponent, 0.7f, 0.3f));
        }
        for (int kind = 0; kind < 4; ++kind) {
            exact[kind] /= kWidth * kHeight;
            EXPECT_NEAR(estimate[kind] / (kSide * kSide), exact[kind], 0.05 * exact[kind]) << kind;
        }
    }
}

TEST_F(SphereMap, ASunAtAPoleIsAsBrightAsItIs) {
    constexpr int kWidth = 256, kHeight = 128, kSide = 64;
    for (const bool zenith : {true, false}) {
        const auto isSun = [zenith](float v) { return (zenith ? v : 1 - v) < 1.0f / kHeight; };
        show(mMaps.make(kWidth, kHeight, [&](float, float v) {
            return isSun(v) ? float4(1000, 1000, 1000, 1) : float4(0, 0, 0, 1);
        }));
        const float4 normal = {0, zenith ? 1.0f : -1.0f, 0, 0};
        float estimate = 0;
        for (int i = 0; i < kSide * kSide; ++i) {
            const float u = (i % kSide + 0.5f) / kSide, v = (i / kSide + 0.5f) / kSide;
            const auto [direction, weight] = mpBackground->sampleDiffuse(u, v, normal);
            estimate += weight * mpBackground->shadeReflection(direction, false).mColor.x;
        }
        // The cap's projected solid angle, divided by pi.
        const double sine = std::sin(M_PI / kHeight), exact = 1000 * sine * sine;
        EXPECT_NEAR(estimate / (kSide * kSide), exact, 0.01 * exact) << zenith;
    }
}

// Light is drawn from a coarse copy of the map. A small sun keeps its brightness in it wherever it
// stands, also in maps whose sides can't be halved evenly.
TEST_F(SphereMap, ASmallSunIsAsBrightInAMapOfAnySize) {
    constexpr float kRadius = 0.6f * float(M_PI) / 180;
    constexpr int kSide = 64;
    for (const auto& [width, height] : {std::pair{2048, 1024}, {1500, 750}, {1025, 513}})
        for (const float4& sun :
             {float4(0, 1, 0, 0), MapDirection(0.3f, 0.02f), MapDirection(0.37f, 0.4f)}) {
            const auto paint = [&](float u, float v) {
                const bool isSun = length(MapDirection(u, v) - sun) < kRadius;
                return isSun ? float4(1e4f, 1e4f, 1e4f, 1) : float4(0, 0, 0, 1);
            };
            double exact = 0, estimate = 0;
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x) {
                    const float v = (y + 0.5f) / height;
                    exact += paint((x + 0.5f) / width, v).x * 2 * M_PI * std::sin(v * M_PI);
                }
            exact /= width * height;

            show(mMaps.make(width, height, paint));
            for (int i = 0; i < kSide * kSide; ++i) {
                const float u = (i % kSide + 0.5f) / kSide, v = (i / kSide + 0.5f) / kSide;
                const auto [direction, weight] = mpBackground->sampleDiffuse(u, v, sun);
                if (weight > 0)
                    estimate += weight * mpBackground->shadeReflection(direction, false).mColor.x;
            }
            EXPECT_NEAR(estimate / (kSide * kSide), exact, 0.02 * exact)
                << width << " " << sun.x << " " << sun.y;
            // Nine harmonics make a point 17/16 as bright.
            EXPECT_NEAR(mpBackground->getDiffuseColor(sun).mColor.x, exact * 17 / 16, 0.03 * exact);
        }
}

TEST_F(SphereMap, DiffuseLightComesFromTheMapOrFromMatrices) {
    const float4 up = {0, 1, 0, 0};
    EXPECT_FLOAT_EQ(mpBackground->getDiffuseColor(up).mColor.x, 0.7f);
    mpBackground->deriveSphericalHarmonics(); // there is no map yet
    ExpectColor(mpBackground->getDiffuseColor(up), 0, 0, 0);
    show(mMaps.make(512, 256,
                    [](float u, float v) { return float4(1 + MapDirection(u, v).y, 1, 0, 1); }));
    // The light of an even environment is its colour; a gradient counts for two thirds.
    const ShadedColor light = mpBackground->getDiffuseColor(up);
    EXPECT_NEAR(light.mColor.x, 1 + 2 / 3.0, 0.01);
    EXPECT_NEAR(light.mColor.y, 1, 0.01);
    EXPECT_NEAR(light.mColor.z, 0, 0.01);

    set("Derive Spherical Harmonics From Image", false);
    ExpectColor(mpBackground->getDiffuseColor(up), 0, 0, 0);
    float even[16] = {};
    even[15] = 0.25f;
    set("Diffuse Spherical Harmonic Matrix Green", even, 16);
    ExpectColor(mpBackground->getDiffuseColor(up), 0, 0.25f, 0);
}

TEST_F(SphereMap, TheSameMapIsPreparedOnce) {
    const auto map = mMaps.make(128, 64, PaintSky);
    const auto countPreparations = [&] {
        const TraceRecorder trace;
        const Ref<SphereMapBackground> other(new SphereMapBackground);
        other->setParameter("Environment Map", map);
        return trace.text().find("Computing diffuse spherical harmonics.") != std::string::npos;
    };
    EXPECT_TRUE(countPreparations());
    EXPECT_TRUE(countPreparations()); // the first one is gone by now
    show(map);
    EXPECT_FALSE(countPreparations());
    map->clearCachedTiles(0, 0, 128, 64); // the client has painted something new
    EXPECT_TRUE(countPreparations());
}

// A map that can't be read leaves the constant colour, and is tried again with the next change.
TEST_F(SphereMap, MapsThatCannotBeRead) {
    show(mMaps.make(0, 0, PaintSky));
    ExpectColor(look(0, 0, 1), 0.7f, 0.7f, 0.7f);
    EXPECT_FALSE(mpBackground->supportsImportanceSampling());

    bool broken = true;
    const auto moody = mMaps.make(64, 32, [&](float, float) {
        if (broken) throw std::runtime_error("no image");
        return float4(0.25f, 0.25f, 0.25f, 1);
    });
    const TraceRecorder trace;
    set("Environment Map", moody);
    EXPECT_NE(trace.text().find("The environment map can't be read"), std::string::npos);
    ExpectColor(look(0, 0, 1), 0.7f, 0.7f, 0.7f);
    ExpectColor(mpBackground->shadeReflection({0, 0, 1, 0}, false), 0.7f, 0.7f, 0.7f);
    EXPECT_EQ(mpBackground->sampleDiffuse(0.5f, 0.5f, {0, 0, 1, 0}).mfWeight, 0);

    broken = false;
    set("Use importance sampling", true);
    ExpectColor(look(0, 0, 1), 0.25f, 0.25f, 0.25f);
}

TEST_F(SphereMap, NoMemoryForTheSampler) {
    const auto map = mMaps.make(64, 32, PaintSky);
    {
        CountingAllocator allocator;
        allocator.mnRefuseAfter = 0;
        EXPECT_THROW(mpBackground->setParameter("Environment Map", map), std::bad_alloc);
    }
    set("Use Constant Color", false);
    EXPECT_LT(look(0, 0, -1).mColor.x, 0.6f);
}

TEST(EnvironmentMap, ShowsTheImageToCameraRaysOnly) {
    const MapMaker maps;
    const Ref<EnvironmentMapBackground> background(new EnvironmentMapBackground);
    const Ray up({0, 0, 0, 1}, {0, 2, 0, 0}), back({0, 0, 0, 1}, {0, 0, -1, 0});
    ExpectColor(background->shadeDirection(up), 0.7f, 0.7f, 0.7f);

    background->setParameter("Use Constant Color", false);
    ExpectColor(background->shadeDirection(up), 0.7f, 0.7f, 0.7f); // there is no map

    background->setParameter("Environment Map", maps.make(256, 128, PaintCoordinates));
    EXPECT_GT(background->shadeDirection(up).mColor.y, 0.98f);
    ExpectColor(background->shadeDirection(back), 0.5f, 0.5f, 0, 0.01f);
    ExpectColor(background->shadeReflection({0, 1, 0, 0}, false), 1, 0, 0);
    EXPECT_TRUE(background->isConstant());
}

} // namespace
