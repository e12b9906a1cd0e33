#include "math/QelScalar.h"

#include <gtest/gtest.h>

#include <chrono>
#include <limits>
#include <numbers>
#include <thread>

#include "ReportedMessages.h"
#include "math/shapes/QelRectangle.h"

namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
constexpr float kPi = std::numbers::pi_v<float>;

} // namespace

TEST(Scalar, RoundsHalvesAwayFromZero) {
    const float cases[][2] = {{0.5f, 1},   {-0.5f, -1}, {1.4999999f, 1},  {2.5f, 3},
                              {-2.5f, -3}, {0, 0},      {0.49999997f, 0}, {-7.2f, -7}};
    for (const auto& [x, rounded] : cases)
        EXPECT_EQ(QelRound(x), rounded) << x;
    EXPECT_EQ(QelTruncate(-2.7f), -2);
    EXPECT_EQ(QelTruncate(2.7f), 2);
}

TEST(Scalar, KeepsValuesAwayFromZero) {
    const float cases[][2] = {{0.0004f, 0.001f}, {-0.0004f, -0.001f}, {-0.0f, 0.001f}, {-3, -3}};
    for (const auto& [x, away] : cases)
        EXPECT_EQ(QelAwayFromZero(x), away) << x;
    EXPECT_EQ(QelSign(kNaN), -1);
}

TEST(Scalar, WrapsAndBlends) {
    const float wrapped[][2] = {{1.25f, 0.25f}, {-0.25f, 0.75f}, {1, 1}, {0, 0}, {3, 0}, {-2, 0}};
    for (const auto& [x, result] : wrapped)
        EXPECT_EQ(QelWrapToUnitInterval(x), result) << x;
    EXPECT_EQ(QelSmoothStep(2, 4, 1), 0);
    EXPECT_EQ(QelSmoothStep(2, 4, 3), 0.5);
    EXPECT_EQ(QelSmoothStep(2, 4, 9), 1);
    EXPECT_EQ(QelLerp(8, 16, 0.25f), 10);
}

TEST(Scalar, MidpointCurve) {
    const float cases[][2] = {{-1, 0}, {0.3f, 0.05f}, {0.6f, 0.1f}, {0.8f, 0.55f}, {2, 1}};
    for (const auto& [x, y] : cases)
        EXPECT_FLOAT_EQ(QelRemapRoughnessStrength(x), y) << x;

    ReportedMessages messages;
    EXPECT_EQ(QelMidpointRemap(0.3f, 0, 0.5f), 0.3f);
    EXPECT_EQ(messages.Count("The midpoint's x is too close to 0 or 1"), 1);
    EXPECT_EQ(QelMidpointRemap(0.3f, 0.5f, 1), 0.3f);
    EXPECT_EQ(messages.Count("The midpoint's y is too close to 0 or 1"), 1);
}

TEST(Scalar, AngleOfPoint) {
    const float cases[][3] = {
        {1, 0, 0},    {1, 1, kPi / 4},       {0, 2, kPi / 2},   {-1, 1, 3 * kPi / 4},
        {-1, 0, kPi}, {-1, -1, 5 * kPi / 4}, {0, -2, -kPi / 2}, {1, -1, -kPi / 4},
        {0, 0, 0}};
    for (const auto& [x, y, angle] : cases) {
        EXPECT_FLOAT_EQ(QelAngleOfPoint(x, y), angle) << x << ' ' << y;
    }
}

TEST(Scalar, PowersOfTwo) {
    struct Case {
        int n, log;
        bool isPower;
        int next;
    };
    const Case cases[] = {{-8, 0, false, 32},
                          {0, 0, false, 32},
                          {1, 0, true, 32},
                          {2, 1, true, 32},
                          {33, 5, false, 64},
                          {64, 6, true, 64},
                          {1023, 9, false, 1024},
                          {1 << 30, 30, true, 1 << 30},
                          {(1 << 30) + 1, 30, false, 1 << 30}};
    for (const Case& c : cases) {
        EXPECT_EQ(QelLog2Int(c.n), c.log) << c.n;
        EXPECT_EQ(QelIsPowerOfTwo(c.n), c.isPower) << c.n;
        EXPECT_EQ(QelNextPowerOfTwoMin32(c.n), c.next) << c.n;
    }
}

TEST(Scalar, TimeIsTheWallClock) {
    using namespace std::chrono;
    const double now = duration<double>(system_clock::now().time_since_epoch()).count();
    const double before = QelGetTime();
    std::this_thread::sleep_for(milliseconds(2));
    EXPECT_NEAR(before, now, 1);
    EXPECT_GE(QelGetTime() - before, 0.002);
}

TEST(Rectangle, IntersectionAndContainment) {
    const struct {
        QelRect a, b;
        std::optional<QelRect> common;
        bool contains;
    } cases[] = {
        {{0, 0, 100, 100}, {10, 20, 50, 200}, QelRect{10, 20, 50, 100}, false},
        {{0, 0, 100, 100}, {0, 100, 100, 200}, QelRect{0, 100, 100, 100}, false},
        {{0, 0, 10, 10}, {20, 0, 30, 10}, std::nullopt, false},
        {{0, 0, 10, 10}, {0, 5, 10, 10}, QelRect{0, 5, 10, 10}, true},
    };
    for (const auto& [a, b, expected, contains] : cases) {
        const std::optional<QelRect> common = Intersection(a, b);
        ASSERT_EQ(common.has_value(), expected.has_value());
        if (common) {
            EXPECT_TRUE(common->top == expected->top && common->left == expected->left &&
                        common->bottom == expected->bottom && common->right == expected->right);
        }
        EXPECT_EQ(Contains(a, b), contains);
    }
}
