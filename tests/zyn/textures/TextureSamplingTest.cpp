#include "zyn/textures/TextureSampling.h"

#include <gtest/gtest.h>

#include <limits>

#include "../CountingAllocator.h"
#include "../TraceRecorder.h"
#include "TestImage.h"

namespace {

using namespace ZYN;

constexpr float kInf = std::numeric_limits<float>::infinity();
constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

TEST(TextureSampling, TheLevelFollowsTheFootprint) {
    CountingAllocator allocator;
    const Ref<IContext> context = CreateContext(&allocator);
    const Ref<Texture2D> texture(context->createTexture("Texture2D4ub"));
    texture->setSize(1024, 1024);
    const std::pair<float, int32_t> levels[] = {
        {0, 0},       {3, 0},      {4, 1},     {7.9f, 1},  {8, 2},    {1024, 9},
        {1 << 30, 9}, {8.6e9f, 0}, {1e30f, 0}, {-8.0f, 2}, {kInf, 0}, {kNaN, 0},
    };
    for (const auto& [texels, level] : levels)
        EXPECT_EQ(mipLevelForFootprint(*texture, texels / 1024), level) << texels;
    EXPECT_EQ(selectMipLevel(*texture, 4 / 1024.0f, {3, 1}), 2); // twice as coarse on average
}

TEST(TextureSampling, DirectionsOnALatitudeLongitudeImage) {
    const struct {
        float4 direction;
        float2 uv;
    } cases[] = {
        {{0, 1, 0, 0}, {1e-6f, 1e-6f}}, {{0, -5, 0, 0}, {1e-6f, 0.999999f}},
        {{0, 0, 1, 0}, {0.5f, 0.5f}},   {{3, 0, 0, 0}, {0.75f, 0.5f}},
        {{-1, 0, 0, 0}, {0.25f, 0.5f}}, {{0, 1, 1, 0}, {0.5f, 0.25f}},
        {{0, -1, 1, 0}, {0.5f, 0.75f}},
    };
    for (const auto& c : cases) {
        const float2 uv = directionToTexCoord(c.direction);
        EXPECT_NEAR(uv.x, c.uv.x, 1e-6f) << c.direction.x << " " << c.direction.y;
        EXPECT_NEAR(uv.y, c.uv.y, 1e-6f) << c.direction.x << " " << c.direction.y;
    }
    for (const float4& none : {float4(0.0f), float4(kNaN)}) {
        const TraceRecorder trace;
        const float2 uv = directionToTexCoord(none);
        EXPECT_TRUE(uv.x == 0 && uv.y == 0);
        EXPECT_NE(trace.text().find("The direction has no length"), std::string::npos);
    }
}

TEST(TextureSampling, MapsAreScaledAndMoved) {
    CountingAllocator allocator;
    const Ref<IContext> context = CreateContext(&allocator);
    const Ref<TestImage<float4>> image(new TestImage<float4>(
        64, 64, [](int32_t x, int32_t y) { return float4(float(x), float(y), 0, 1); }));
    const Ref<Texture2D> texture = CreateTexture(*context, "Texture2D4f", image);
    const float2 scale{2, 0.5f}, offset{0.25f, -0.5f};
    // (0.125, 0.5) goes to (0.5, -0.25).
    const float4 texel =
        sampleTextureScaled(*texture, {0.125f, 0.5f}, 0, scale, offset, FILTER_NEAREST);
    EXPECT_TRUE(texel.x == 32 && texel.y == 48) << texel.x << " " << texel.y;

    // Half a turn about y: what is asked for at -x is shown at +x.
    const Matrix4 turned{{{-1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, 0}, {0, 0, 0, 1}}};
    const float4 seen = lookupEnvironment(*texture, turned, {1, 1}, {0, 0}, {-1, 0, 0, 0}, 0,
                                          {2, 1, 1, 0.5f}, FILTER_NEAREST);
    EXPECT_TRUE(seen.x == 2 * 48 && seen.y == 32 && seen.w == 0.5f) << seen.x << " " << seen.y;
}

} // namespace
