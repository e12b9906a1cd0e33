#include "math/matrix/QelQuaternion.h"

#include <gtest/gtest.h>

#include <limits>
#include <numbers>

#include "MatrixChecks.h"
#include "ReportedMessages.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

::testing::AssertionResult Near(const QelQuat& a, const QelQuat& b, float tolerance = 1e-5f) {
    return ::Near(&a.w, &b.w, 4, tolerance);
}

QelQuat AboutZ(float degrees) {
    QelQuat q;
    QelQuatFromAxisAngle({0, 0, 1, degrees}, &q);
    return q;
}

} // namespace

TEST(Quaternion, AxisAndAngle) {
    EXPECT_TRUE(Near(AboutZ(180), {0, 0, 0, 1}));
    float angle;
    QelVector3 axis;
    QelQuatToAxisAngle(AboutZ(50), &angle, &axis);
    EXPECT_NEAR(angle, 50 * kPi / 180, 1e-5);
    EXPECT_TRUE(::Near(axis, {0, 0, 1}, 0.002f));
    for (float w : {1.0f, 1.0000002f}) { // a unit quaternion may be a rounding error too long
        QelQuatToAxisAngle({w, 0, 0, 0}, &angle, &axis);
        EXPECT_EQ(angle, 0);
        EXPECT_TRUE(::Near(axis, {0, 0, 0}, 0));
    }

    QelAnglesToAxisAngle({0, -0.6f, 0}, &axis, &angle);
    EXPECT_NEAR(angle, 0.6f, 1e-5);
    EXPECT_TRUE(::Near(axis, {0, -1, 0}, 0.002f));
    QelAnglesToAxisAngle({0, 0, 0}, &axis, &angle);
    EXPECT_EQ(angle, 0);
}

TEST(Quaternion, EulerAnglesReadBack) {
    for (float attitude : {-kPi / 2, -0.8f, 0.0f, 1.3f, kPi / 2}) {
        for (float heading : {-2.0f, 0.0f, 0.9f}) {
            for (float bank : {-1.0f, 0.0f, 2.2f}) {
                QelQuat q, again;
                QelVector3 angles;
                QelEulerToQuat({attitude, heading, bank}, &q);
                QelQuatToEuler(q, &angles);
                QelEulerToQuat(angles, &again);
                EXPECT_NEAR(std::fabs(QelQuatDot(q, again)), 1, 1e-5)
                    << attitude << ' ' << heading << ' ' << bank;
            }
        }
    }
}

TEST(Quaternion, Algebra) {
    QelQuat out;
    QelQuatMultiply({0, 1, 0, 0}, {0, 0, 1, 0}, &out);
    EXPECT_TRUE(Near(out, {0, 0, 0, 1}, 0));

    const QelQuat q = {1, -2, 3, 0.5f};
    QelQuatInverse(q, &out);
    QelQuatMultiply(q, out, &out);
    EXPECT_TRUE(Near(out, {1, 0, 0, 0}));
    QelQuatInverse({0, 0, 0, 0}, &out);
    EXPECT_TRUE(Near(out, {1, 0, 0, 0}));

    ReportedMessages messages;
    EXPECT_TRUE(QelQuatIsValid(q));
    EXPECT_FALSE(QelQuatIsValid({std::numeric_limits<float>::quiet_NaN(), 0, 0, 0}));
    EXPECT_EQ(messages.Count("[ false ]\n - bad quaternion -"), 1);
}

TEST(Quaternion, SlerpTakesTheShorterArc) {
    struct Case {
        float t, from, to, result;
    };
    const Case cases[] = {{0.5f, 0, 90, 45}, {0.25f, 0, 1, 0.25f}, {0.5f, 0, 270, -45},
                          {2, 0, 40, 80},    {0, 30, 200, 30},     {1, 30, 200, 200}};
    for (const Case& c : cases) {
        QelQuat q;
        QelQuatSlerp(c.t, AboutZ(c.from), AboutZ(c.to), &q);
        EXPECT_NEAR(std::fabs(QelQuatDot(q, AboutZ(c.result))), 1, 1e-5) << c.from << ' ' << c.to;
    }
}

// The angle between q and -q comes out as NaN when their length is a rounding error above 1.
TEST(Quaternion, SlerpBetweenOppositesStays) {
    ReportedMessages messages;
    const QelQuat q = {0.6000001f, 0, 0.8000001f, 0};
    QelQuat out;
    QelQuatSlerp(0.5f, q, {-q.w, -q.x, -q.y, -q.z}, &out);
    EXPECT_TRUE(Near(out, q));
    EXPECT_EQ(messages.Count("Invalid theta value, bad quat? -Jelt"), 1);
}
