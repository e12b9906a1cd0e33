#include <gtest/gtest.h>

#include "../PaintedMap.h"
#include "zyn/samplers/environment/TiledEnvTexture2DSampler.h"

namespace {

using namespace ZYN;

TEST(EnvironmentMappings, DirectionsGoToTexturesAndBack) {
    EnvTexture2DSampler sampler;
    for (const uint32_t mapping : {MAPPING_LATLONG, MAPPING_ANGULAR}) {
        sampler.setTextureMapping(mapping);
        sampler.setSampleMapping(mapping);
        for (const float2 uv : {float2{0.5f, 0.5f}, {0.3f, 0.4f}, {0.75f, 0.5f}, {0.55f, 0.9f}}) {
            const float4 direction = sampler.uvToDirection(uv.x, uv.y);
            EXPECT_NEAR(length(direction), 1, 1e-5);
            const float2 back = sampler.directionToUV(direction);
            EXPECT_NEAR(back.x, uv.x, 1e-4) << mapping;
            EXPECT_NEAR(back.y, uv.y, 1e-4) << mapping;
        }
    }
    sampler.setSampleMapping(MAPPING_LATLONG);
    const float2 up = sampler.remapToTexture(0.5f, 0); // +y lies below the centre of a probe
    EXPECT_NEAR(up.x, 0.5f, 1e-4);
    EXPECT_NEAR(up.y, 0.75f, 1e-4);
}

// The factors, integrated over the unit square, cover the sphere once.
TEST(EnvironmentMappings, AreaFactorsCoverTheSphere) {
    EnvTexture2DSampler sampler;
    EXPECT_FLOAT_EQ(sampler.getLatLongFactor(0, 0), 0.01f);
    EXPECT_FLOAT_EQ(sampler.getAngularMapFactor(0.5f, 0.5f), 2);
    EXPECT_NEAR(sampler.getAngularMapFactor(1, 1), 0, 1e-6);
    double latLong = 0, angular = 0;
    constexpr int kSide = 200;
    for (int i = 0; i < kSide * kSide; ++i) {
        const float u = (i % kSide + 0.5f) / kSide, v = (i / kSide + 0.5f) / kSide;
        latLong += sampler.getLatLongFactor(u, v);
        angular += sampler.getAngularMapFactor(u, v);
    }
    const double sphere = 4 * M_PI / (2 * M_PI * M_PI);
    EXPECT_NEAR(latLong / (kSide * kSide), sphere, 1e-3);
    EXPECT_NEAR(angular / (kSide * kSide), sphere, 1e-3);
}

class ColorSampler : public testing::Test {
protected:
    MapMaker mMaps;
    ColorTexture2DSampler mSampler;
};

TEST_F(ColorSampler, DrawsFromABrightSpotAndCanBeSetAgain) {
    const auto map = mMaps.make(64, 32, [](float u, float v) {
        return float4(u > 0.5f && u < 0.6f && v > 0.25f && v < 0.5f ? 1.0f : 0.0f);
    });
    const Ref<Texture2D> texture(map);
    for (int round = 0; round < 2; ++round) {
        mSampler.setTexture(texture.get(), 0);
        for (const float u : {0.01f, 0.3f, 0.99f}) {
            const float2 point = mSampler.sample(u, 1 - u);
            EXPECT_NEAR(point.x, 0.55f, 0.07f);
            EXPECT_NEAR(point.y, 0.375f, 0.15f);
        }
        EXPECT_EQ(mSampler.getCellColor({0.55f, 0.4f}).x, 1);
        EXPECT_EQ(mSampler.getCellColor({1, 1}).x, 0);
        mSampler.release(); // the second round has the same size
    }
}

class TiledSampler : public testing::Test {
protected:
    void setMap(int width, int height, Paint paint) {
        mpMap = Ref<Texture2D>(mMaps.make(width, height, std::move(paint)));
        mSampler.setEnvironmentTexture(mpMap.get());
    }

    MapMaker mMaps;
    Ref<Texture2D> mpMap;
    TiledEnvTexture2DSampler mSampler;
};

TEST_F(TiledSampler, SmallAndNarrowMaps) {
    const struct {
        int width, height, gridWidth, gridHeight;
        bool hasTiles;
    } cases[] = {{2048, 1024, 256, 128, true},
                 {4096, 8, 1024, 2, false},
                 {40, 20, 40, 20, true},
                 {31, 16, 31, 16, false},
                 {1, 1, 1, 1, false}};
    for (const auto& c : cases) {
        setMap(c.width, c.height, PaintSky);
        EXPECT_EQ(mSampler.getWidth(), c.gridWidth);
        EXPECT_EQ(mSampler.getHeight(), c.gridHeight);
        EXPECT_EQ(mSampler.hasTiles(), c.hasTiles);
        const auto sample = mSampler.sampleDiffuse(1, 1, {0, 1, 0, 0});
        EXPECT_TRUE(sample.mTexCoord.x >= 0 && sample.mTexCoord.x <= 1);
        EXPECT_TRUE(sample.mTexCoord.y >= 0 && sample.mTexCoord.y <= 1);
        EXPECT_GT(sample.mfDensity, 0);
    }
}

// For evenly spread random numbers, the mean of 1 / density is the part of the square that can be
// drawn: all of it that isn't black, or behind the surface.
TEST_F(TiledSampler, DensitiesMatchWhatIsDrawn) {
    setMap(256, 128,
           [](float u, float v) { return float4(0.2f + u * u + (v < 0.4f ? 3.0f : 0.0f)); });
    constexpr int kSide = 256;
    const float4 up(0, 1, 0, 0), ahead(0, 0, 1, 0);
    double areas[3] = {};
    for (int i = 0; i < kSide * kSide; ++i) {
        const float u = (i % kSide + 0.5f) / kSide, v = (i / kSide + 0.5f) / kSide;
        areas[0] += 1 / mSampler.sampleDiffuse(u, v, up).mfDensity;
        areas[1] += 1 / mSampler.sampleGlossy(u, v, ahead, 1).mfDensity;
        areas[2] += 1 / mSampler.sampleCombined(u, v, up, ahead, 5, 1, 0).mfDensity;
    }
    // The margin below the horizon takes in the next row of tiles.
    EXPECT_NEAR(areas[0] / (kSide * kSide), 9 / 16.0, 0.01);
    EXPECT_NEAR(areas[2], areas[0], 1e-3 * areas[0]);
    EXPECT_GT(areas[1] / (kSide * kSide), 0.4);
    EXPECT_LT(areas[1] / (kSide * kSide), 0.7);
}

TEST_F(TiledSampler, SamplesGatherAtTheSun) {
    setMap(1024, 512, PaintSky);
    int hits = 0;
    for (int i = 0; i < 1024; ++i) {
        const float2 uv =
            mSampler.sampleDiffuse((i % 32 + 0.5f) / 32, (i / 32 + 0.5f) / 32, {0, 1, 0, 0})
                .mTexCoord;
        hits += Dot3(MapDirection(uv.x, uv.y), kSunDirection) > 0.99f;
    }
    EXPECT_GT(hits, 512);
}

TEST_F(TiledSampler, BlackOrBrokenTexelsAreNoLight) {
    setMap(64, 32, [](float, float) { return float4(0.0f); });
    EXPECT_EQ(mSampler.sampleDiffuse(0.5f, 0.5f, {0, 1, 0, 0}).mfDensity, 0);
    setMap(64, 32, [](float u, float v) { return float4(u < 0.02f && v < 0.04f ? NAN : 1.0f); });
    EXPECT_GT(mSampler.sampleDiffuse(0.5f, 0.5f, {0, 1, 0, 0}).mfDensity, 0);
}

TEST_F(TiledSampler, FailedSetUpLeavesItEmpty) {
    setMap(64, 32, [](float, float) -> float4 { return float4(1.0f); });
    const auto failing =
        mMaps.make(64, 32, [](float, float) -> float4 { throw std::runtime_error("no image"); });
    const Ref<Texture2D> texture(failing);
    EXPECT_THROW(mSampler.setEnvironmentTexture(texture.get()), std::runtime_error);
    EXPECT_FALSE(mSampler.hasTiles());
    EXPECT_EQ(mSampler.sampleDiffuse(0.5f, 0.5f, {0, 1, 0, 0}).mfDensity, 0);
    mSampler.setEnvironmentTexture(mpMap.get());
    EXPECT_TRUE(mSampler.hasTiles());
}

} // namespace
