/*
 * Checks the vector, matrix and angle helpers where float arithmetic is most delicate: at halves,
 * near the ends of the range, with NaN and infinity, and on axes. The tests share no state, so
 * they can run in any order.
 */
#include "zyn/math/Vector.h"

#include <gtest/gtest.h>

#include <limits>

#include "zyn/math/HalfTurns.h"
#include "zyn/math/Matrix4.h"

namespace {

using namespace ZYN;

TEST(Vector, RoundsAndFloors) {
    // Halves go to the even neighbour, so 2.5 becomes 2 and 3.5 becomes 4. Floor goes down for
    // negative values too, even for -1e-9. 8388607 is 2^23 - 1; from 2^23 on a float has no room
    // for a fraction.
    const struct {
        float mfValue, mfNearest, mfFloor;
    } cases[] = {{2.5f, 2, 2},
                 {3.5f, 4, 3},
                 {-2.5f, -2, -3},
                 {-1e-9f, 0, -1},
                 {0.75f, 1, 0},
                 {-7, -7, -7},
                 {8388607, 8388607, 8388607},
                 {4194303.5f, 4194304, 4194303}};
    for (const auto& test : cases) {
        EXPECT_EQ(round4(float4(test.mfValue)).x, test.mfNearest) << test.mfValue;
        EXPECT_EQ(floor4(float4(test.mfValue)).w, test.mfFloor) << test.mfValue;
    }
}

TEST(Vector, NormalisesWhatHasALength) {
    const float4 fallback(0, 0, 1, 0);
    for (const float scale : {1e-15f, 1.0f, 1e15f}) {
        // The vector (3, 0, -4) has length 5, so the result is (0.6, 0, -0.8) at each scale.
        const float4 unit = normalize(float4(3, 0, -4, 0) * scale);
        EXPECT_NEAR(unit.x, 0.6f, 1e-6f) << scale;
        EXPECT_NEAR(unit.z, -0.8f, 1e-6f) << scale;
    }
    const float nan = std::numeric_limits<float>::quiet_NaN();
    // In turn: no length, a NaN, a squared length that overflows, and a length below the limit of
    // 1e-6. Each gives the fallback.
    for (const float4& bad : {float4(0.0f), float4(nan, 1, 0, 0), float4(1e30f), float4(1e-7f)})
        EXPECT_EQ(normalize(bad, 1e-6f, fallback).z, 1) << bad.x;
    EXPECT_NEAR(reciprocal(1e-20f) * 1e-20f, 1, 1e-6f);
}

TEST(Vector, TellsWhatHoldsNoNumbers) {
    const float nan = std::numeric_limits<float>::quiet_NaN();
    const float infinity = std::numeric_limits<float>::infinity();
    const struct {
        float4 mValue;
        bool mbIsFinite, mbHasNaN;
    } cases[] = {{float4(-FLT_MAX), true, false},
                 {{0, 0, 0, -infinity}, false, false},
                 {{0, nan, infinity, 0}, false, true}};
    for (const auto& test : cases) {
        EXPECT_EQ(isFinite4(test.mValue), test.mbIsFinite) << test.mValue.w;
        EXPECT_EQ(hasNaN4(test.mValue), test.mbHasNaN) << test.mValue.w;
    }
}

// A placement that flattens an object leaves it the normals of its plane.
TEST(Vector, NormalsSurviveAFlatPlacement) {
    Matrix4 flat = Matrix4::identity();
    // With its z row gone the matrix has no inverse to take the normals from.
    flat[2] = float4(0.0f);
    const float4 normal = TransformDirection(normalMatrix(flat), {0.6f, 0, 0.8f, 0});
    EXPECT_NEAR(normalize(normal).z, 1, 1e-6f);
    // This matrix can be inverted: half the height makes the normal 1 / 0.5 = 2 long.
    flat[2] = {0, 0, 0.5f, 0};
    EXPECT_NEAR(TransformDirection(normalMatrix(flat), {0, 0, 1, 0}).z, 2, 1e-5f);
}

TEST(HalfTurns, AgreeWithTheAnglesOfTheLibrary) {
    for (int i = -1000; i <= 1000; ++i) {
        // One half turn is 180 degrees. The sine is tried from -1.5 to 1.5 half turns, past the
        // range that angleInHalfTurns returns.
        const double angle = i / 1000.0, radians = angle * M_PI;
        const float4 sine = sineOfHalfTurns(float4(static_cast<float>(angle * 1.5)));
        EXPECT_NEAR(sine.x, std::sin(radians * 1.5), 3e-7) << angle;
        // The angle must not depend on how far the point is from the origin.
        for (const double length : {1e-15, 1.0, 1e15}) {
            const float y = length * std::sin(radians), x = length * std::cos(radians);
            EXPECT_NEAR(angleInHalfTurns(float4(y), float4(x)).z, std::atan2(y, x) / M_PI, 2e-7);
        }
    }
    // The sign of a zero says on which side of the axis the point lies.
    const float4 onAxis = angleInHalfTurns({0, -0.0f, 0, 0}, {-1, -1, 1, 0});
    EXPECT_EQ(onAxis.x, 1);
    EXPECT_EQ(onAxis.y, -1);
    EXPECT_EQ(onAxis.z, 0);
    EXPECT_EQ(onAxis.w, 0);
}

} // namespace
