// Colours laid over each other, each channel with an opacity of its own.
#include <gtest/gtest.h>

#include <limits>

#include "../ExpectNear.h"
#include "zyn/ray/ShadedColor.h"

namespace {

using namespace ZYN;

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

TEST(Compositing, EachChannelIsBlendedWithItsOwnOpacity) {
    const float4 red(1, 0, 0, 0), green(0, 1, 0, 0), half(0.5f, 0.5f, 0.5f, 0), full(1, 1, 1, 0);
    const struct {
        const char* mName;
        ShadedColor mFront, mBack;
        float4 mColor, mOpacity;
    } cases[] = {
        {"opaque front", {red, full}, {green, half}, red, full},
        {"nothing in front", {red, float4(0.0f)}, {green, half}, green, half},
        {"nothing behind", {red, half}, {green, float4(0.0f)}, red, half},
        {"opaque back", {red, half}, {green, full}, {0.5f, 0.5f, 0, 0}, full},
        {"both half",
         {red, half},
         {green, half},
         {2 / 3.0f, 1 / 3.0f, 0, 0},
         {0.75f, 0.75f, 0.75f, 0}},
        {"one channel empty in both",
         {{1, 1, 0, 0}, {0.5f, 0, 0.5f, 0}},
         {{0, 1, 1, 0}, {0.5f, 0, 0.5f, 0}},
         {2 / 3.0f, 0, 1 / 3.0f, 0},
         {0.75f, 0, 0.75f, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.mName);
        const ShadedColor seen = ShadedColor::over(c.mFront, c.mBack);
        ExpectNear(seen.mColor, c.mColor);
        ExpectNear(seen.mOpacity, c.mOpacity);
    }
}

TEST(Compositing, ABlendIsDispersiveWhenEitherPartIs) {
    const float4 half(0.5f, 0.5f, 0.5f, 0), full(1, 1, 1, 0);
    const ShadedColor plain(half, half), split(half, half, true);
    EXPECT_TRUE(ShadedColor::over(plain, split).mbDispersive);
    EXPECT_TRUE(ShadedColor::over(split, plain).mbDispersive);
    EXPECT_FALSE(ShadedColor::over(plain, plain).mbDispersive);
    EXPECT_FALSE(ShadedColor::over({half, full}, split).mbDispersive) << "hidden";
}

TEST(Compositing, AnOpacityThatIsNoNumberIsNeitherFullNorEmpty) {
    const ShadedColor odd({1, 1, 1, 0}, float4(kNaN, 1, 1, 0)), back({0, 0, 0, 0}, {1, 1, 1, 0});
    EXPECT_FALSE(odd.isOpaque() || odd.isTransparent());
    EXPECT_TRUE(ShadedColor::over(odd, back).isOpaque());
}

TEST(Compositing, PlainColorsBlendTheSameWay) {
    const struct {
        float4 mFront, mBack, mSeen;
    } cases[] = {
        {{1, 0, 0, 1}, {0, 1, 0, 0.5f}, {1, 0, 0, 1}},
        {{1, 0, 0, 0}, {0, 1, 0, 0.5f}, {0, 1, 0, 0.5f}},
        {{1, 0, 0, 0.5f}, {0, 1, 0, 0}, {1, 0, 0, 0.5f}},
        {{1, 0, 0, 0.25f}, {0, 1, 0, 1}, {0.25f, 0.75f, 0, 1}},
        {{1, 0, 0, 0.5f}, {0, 1, 0, 0.5f}, {2 / 3.0f, 1 / 3.0f, 0, 0.75f}},
    };
    for (const auto& c : cases)
        ExpectNear(overRGBA(c.mFront, c.mBack), c.mSeen);
}

TEST(Compositing, StainedGlassTintsTheLightAsFarAsItIsOpaque) {
    const float4 red(1, 0, 0, 1), paleRed(1, 0, 0, 0.25f);
    ExpectNear(tintedFilter(red, 1), {1, 0, 0, 0});
    ExpectNear(tintedFilter(red, 0.5f), {1, 0.5f, 0.5f, 0.5f});
    ExpectNear(tintedFilter(paleRed, 1), {1, 0.75f, 0.75f, 0.75f});
}

} // namespace
