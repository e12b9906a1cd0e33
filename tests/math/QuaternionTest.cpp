/*
 * Checks quaternions against axes with angles, Euler angles, their algebra and the interpolation
 * between them. Values are in the order w, x, y, z. As q and -q are the same rotation, tests that
 * care just about the rotation ask for a dot product of 1 or -1 instead of equal values.
 */
#include "math/matrix/QelQuaternion.h"

#include <limits>
#include <numbers>

#include "MatrixChecks.h"
#include "ReportedMessages.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

::testing::AssertionResult Near(const QelQuat& a, const QelQuat& b, float tolerance = 1e-5f) {
    // Needs the leading colons: inside this namespace the quaternion overload hides the global
    // ones.
    return ::Near(&a.w, &b.w, 4, tolerance);
}

QelQuat AboutZ(float degrees) { return ToQuat(QelAxisAngle{{0, 0, 1}, degrees * kPi / 180}); }

} // namespace

TEST(Quaternion, AxisAndAngle) {
    // Half of 180 degrees has cosine 0 and sine 1, so just z is left.
    EXPECT_TRUE(Near(AboutZ(180), {0, 0, 0, 1}));
    const QelAxisAngle turn = ToAxisAngle(AboutZ(50));
    EXPECT_NEAR(turn.radians, 50 * kPi / 180, 1e-5);
    EXPECT_TRUE(::Near(turn.axis, {0, 0, 1}));
    // An arc cosine of a w above 1 would be NaN. No turn gives angle 0 and an axis of zeros.
    for (float w : {1.0f, 1.0000002f}) { // a unit quaternion may be a rounding error too long
        EXPECT_EQ(ToAxisAngle(QelQuat{w, 0, 0, 0}).radians, 0);
        EXPECT_TRUE(::Near(ToAxisAngle(QelQuat{w, 0, 0, 0}).axis, {0, 0, 0}, 0));
    }

    // Here the vector's direction is the axis and its length the angle.
    const QelAxisAngle aboutY = ToAxisAngle(QelVector3{0, -0.6f, 0});
    EXPECT_NEAR(aboutY.radians, 0.6f, 1e-5);
    EXPECT_TRUE(::Near(aboutY.axis, {0, -1, 0}));
    EXPECT_EQ(ToAxisAngle(QelVector3{0, 0, 0}).radians, 0);
}

TEST(Quaternion, EulerAnglesReadBack) {
    for (float attitude : {-kPi / 2, -0.8f, 0.0f, 1.3f, kPi / 2}) {
        for (float heading : {-2.0f, 0.0f, 0.9f}) {
            for (float bank : {-1.0f, 0.0f, 2.2f}) {
                const QelQuat q = ToQuat(QelEulerAngles{attitude, heading, bank});
                // At an attitude of a quarter turn other angles may come back, so the rotations
                // are compared.
                EXPECT_NEAR(std::fabs(Dot(q, ToQuat(ToEulerAngles(q)))), 1, 1e-5)
                    << attitude << ' ' << heading << ' ' << bank;
            }
        }
    }
}

TEST(Quaternion, Algebra) {
    EXPECT_TRUE(Near(QelQuat{0, 1, 0, 0} * QelQuat{0, 0, 1, 0}, {0, 0, 0, 1}, 0));
    const QelQuat q = {1, -2, 3, 0.5f}, zero = {0, 0, 0, 0};
    // The squares add up to 14.25, so the conjugate alone wouldn't do.
    EXPECT_TRUE(Near(q * Inverse(q), {1, 0, 0, 0}));
    EXPECT_TRUE(Near(Inverse(zero), zero, 0));
    EXPECT_TRUE(Near(Normalized(zero), zero, 0));

    ReportedMessages messages;
    EXPECT_TRUE(IsValid(q));
    EXPECT_FALSE(IsValid({std::numeric_limits<float>::quiet_NaN(), 0, 0, 0}));
    EXPECT_EQ(messages.Count("The quaternion isn't finite"), 1);
}

TEST(Quaternion, SlerpTakesTheShorterArc) {
    struct Case {
        float t, from, to, result;
    };
    // From 0 to 270 the short way is -90, half of which is -45. A t of 2 goes on past the end,
    // from 40 to 80.
    const Case cases[] = {{0.5f, 0, 90, 45}, {0.25f, 0, 1, 0.25f}, {0.5f, 0, 270, -45},
                          {2, 0, 40, 80},    {0, 30, 200, 30},     {1, 30, 200, 200}};
    for (const Case& c : cases) {
        const QelQuat q = Slerp(AboutZ(c.from), AboutZ(c.to), c.t);
        EXPECT_NEAR(std::fabs(Dot(q, AboutZ(c.result))), 1, 1e-5) << c.from << ' ' << c.to;
    }
}

// The same rotation, and its length may be a rounding error above 1.
TEST(Quaternion, SlerpBetweenOppositesStays) {
    ReportedMessages messages;
    const QelQuat q = {0.6000001f, 0, 0.8000001f, 0};
    // The ends have a dot product of about -1; a plain blend halfway would cancel to zero.
    EXPECT_TRUE(Near(Slerp(q, -q, 0.5f), q));
    EXPECT_EQ(messages.Count(), 0);
}
