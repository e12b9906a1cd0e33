#include <gtest/gtest.h>

#include <limits>
#include <numbers>

#include "MatrixChecks.h"
#include "ReportedMessages.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

QelMatrix Placed(const QelPositionRecord& position) {
    QelMatrix m;
    QelPositionToMatrix(position, &m);
    return m;
}

} // namespace

TEST(Position, TurnsTheOtherWayAboutXAndZ) {
    const float a = 0.3f, b = 0.4f, c = 0.5f;
    const QelMatrix m = Placed({1, 2, 3, a * 180 / kPi, b * 180 / kPi, c * 180 / kPi});
    EXPECT_TRUE(
        Near(m, Moved({1, 2, 3}) * Turned({0, 0, -c}) * Turned({0, b, 0}) * Turned({-a, 0, 0})));
    const float4 forward = QelPositionForward({0, 0, 0, 90, 0, 0});
    const float4 up = QelPositionUp({0, 0, 0, 90, 0, 0});
    EXPECT_TRUE(Near(QelVector3{forward.x, forward.y, forward.z}, {0, -1, 0}));
    EXPECT_TRUE(Near(QelVector3{up.x, up.y, up.z}, {0, 0, -1}));
}

TEST(Position, ReadsBackTheSameMatrix) {
    for (float x : {-170.0f, 0.0f, 35.0f}) {
        for (float y : {-90.0f, -89.9f, -40.0f, 0.0f, 90.0f}) {
            for (float z : {-100.0f, 0.0f, 60.0f}) {
                const QelMatrix m = Placed({4, 5, 6, x, y, z});
                QelPositionRecord position;
                QelMatrixToPosition(m, &position);
                EXPECT_TRUE(Near(Placed(position), m, 0.005f)) << x << ' ' << y << ' ' << z;
                EXPECT_EQ(position.xAngle == 0, x == 0 || std::fabs(y) > 89.8f);

                QelVector3 t, degrees;
                QelMatrixToAngles(m, &t, &degrees);
                EXPECT_TRUE(Near(t, {4, 5, 6}, 0));
                EXPECT_TRUE(Near(degrees, {position.xAngle, position.yAngle, position.zAngle}, 0));
            }
        }
    }
}

TEST(Position, ReportsBadFloats) {
    constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
    ReportedMessages messages;
    EXPECT_TRUE(Near(Placed({1, HUGE_VALF, 3, kNaN, 20, 0}), Placed({1, 0, 3, 0, 20, 0}), 0));
    EXPECT_EQ(messages.Count("Bad float value, zeroing it out!"), 2);

    QelMatrix m = kQelIdentity;
    m[2] = kNaN;
    QelPositionRecord position;
    QelMatrixToPosition(m, &position);
    EXPECT_EQ(messages.Count("[ !QEL_BAD_FLOAT(position->yAngle) ]\n - Invalid yAngle value"), 1);
    EXPECT_EQ(messages.Count("[ !QEL_BAD_FLOAT(C) ]\n - Invalid cosine value"), 1);
}

TEST(Decomposition, QuaternionsAndMatrices) {
    // One rotation for each of the four values that can be the largest, and one in between.
    const QelQuat cases[] = {{0.9f, 0.1f, 0.3f, -0.2f},
                             {0.1f, 0.9f, 0.3f, -0.2f},
                             {0.1f, -0.2f, 0.9f, 0.3f},
                             {0.1f, 0.2f, -0.3f, 0.9f},
                             {0.5f, 0.5f, 0.5f, 0.5f}};
    for (QelQuat q : cases) {
        const float length = std::sqrt(q.w * q.w + q.x * q.x + q.y * q.y + q.z * q.z);
        const float unit[4] = {q.w / length, q.x / length, q.y / length, q.z / length};
        QelMatrix m;
        QelQuatToMatrix(q, &m);
        QelMatrixToQuat(m, &q);
        EXPECT_TRUE(Near(&q.w, unit, 4, 1e-5f));
        QelMatrixScaleElements(m, 4, &m);
        QelMatrixToQuat(m, &q);
        EXPECT_TRUE(Near(&q.w, unit, 4, 1e-5f));
    }
    // Points turn by the conjugate.
    QelMatrix m;
    QelQuatToMatrix({std::cos(0.2f), 0, 0, std::sin(0.2f)}, &m);
    EXPECT_TRUE(Near(m, Turned({0, 0, -0.4f})));
}

TEST(Decomposition, SplitsAnimationKeysAboutTheirPivot) {
    const QelPositionRecord pivot = {3, -1, 2, 20, 30, 40};
    const QelMatrix m = Moved({5, 6, 7}) * Turned({0.5f, -0.3f, 2}) * Scaled({1, 2, 0.5f});
    QelMatrix remainder, rotation, inverse;
    QelVector3 scale;
    QelMatrixDecompose(m, pivot, &remainder, &rotation, &scale);
    EXPECT_TRUE(Near(scale, {1, 2, 0.5f}));
    EXPECT_TRUE(Near(rotation, Turned({0.5f, -0.3f, 2})));
    const QelMatrix p = Placed(pivot);
    QelMatrixInvert(p, &inverse);
    EXPECT_TRUE(Near(remainder * p * rotation * Scaled(scale) * inverse, m, 1e-4f));

    QelMatrixDecompose(m, {}, &remainder, &rotation, &scale);
    EXPECT_TRUE(Near(remainder, Moved({5, 6, 7})));
}

TEST(Decomposition, KeepsAFlattenedMatrixInTheRemainder) {
    ReportedMessages messages;
    const QelMatrix m = Moved({5, 6, 7}) * Scaled({1, 0, 1});
    QelMatrix remainder, rotation;
    QelVector3 scale;
    QelMatrixDecompose(m, {}, &remainder, &rotation, &scale);
    EXPECT_EQ(messages.Count("Cannot invert QelMatrix"), 2);
    EXPECT_TRUE(Near(remainder, m, 0));
    EXPECT_TRUE(Near(rotation, Scaled({1, 0, 1}), 0));
}

TEST(Decomposition, RotationPartTakesThePlacementsScales) {
    const QelMatrix m = Moved({5, 6, 7}) * Turned({0, 0, 0.5f}) * Scaled({-2, 3, 4});
    const QelVector3 scales = {-2, 3, 4};
    QelMatrix rotation;
    QelMatrixRotationPart(&rotation, m, &scales);
    EXPECT_TRUE(Near(rotation, Turned({0, 0, 0.5f})));
    QelMatrixRotationPart(&rotation, m); // column lengths don't know the mirror
    EXPECT_TRUE(Near(rotation, Turned({0, 0, 0.5f}) * Scaled({-1, 1, 1})));
    QelPositionRecord position;
    QelMatrixRotationAngles(&position, m, &scales);
    EXPECT_NEAR(position.zAngle, -0.5f * 180 / kPi, 1e-3);
}

TEST(Decomposition, AnglesOfBothOrders) {
    for (float x : {-2.0f, 0.0f, 0.7f}) {
        for (float y : {-kPi / 2, -0.5f, 0.0f, 1.2f, kPi / 2}) {
            for (float z : {-1.5f, 0.0f, 2.5f}) {
                const QelMatrix about[3] = {Turned({x, 0, 0}), Turned({0, y, 0}),
                                            Turned({0, 0, z})};
                const QelVector3 size = {2, 3, 0.5f};
                QelVector3 t, a, scale;

                const QelMatrix xyz =
                    Moved({1, 2, 3}) * about[0] * about[1] * about[2] * Scaled(size);
                EXPECT_TRUE(QelMatrixToTranslationAnglesScale(xyz, &t, &a, &scale));
                EXPECT_TRUE(Near(scale, size));
                EXPECT_TRUE(Near(Moved(t) * Turned({a.x, 0, 0}) * Turned({0, a.y, 0}) *
                                     Turned({0, 0, a.z}) * Scaled(scale),
                                 xyz, 1e-4f))
                    << x << ' ' << y << ' ' << z;

                // Here a mirror shows, and a weight in the last element divides out.
                QelMatrix zyx =
                    Moved({1, 2, 3}) * about[2] * about[1] * about[0] * Scaled({-2, -3, -0.5f});
                QelMatrix weighted;
                QelMatrixScaleElements(zyx, 2, &weighted);
                EXPECT_TRUE(QelMatrixDecomposeFull(weighted, &t, &a, &scale));
                EXPECT_TRUE(Near(scale, {-2, -3, -0.5f}));
                EXPECT_TRUE(Near(Moved(t) * Turned(a) * Scaled(scale), zyx, 1e-4f))
                    << x << ' ' << y << ' ' << z;
            }
        }
    }
    QelVector3 unused;
    EXPECT_FALSE(QelMatrixDecomposeFull(Scaled({1, 0, 1}), &unused, &unused, &unused));
    EXPECT_FALSE(QelMatrixDecomposeFull({}, &unused, &unused, &unused));
}

TEST(ScaleEdit, FactorsTellWhatWasApplied) {
    QelVector3 factors = {1, 2, -5}, out;
    QelClampScaleFactors(&out, {3, 4, 0.5f}, &factors);
    EXPECT_TRUE(Near(out, {3, 8, 0.001f}, 1e-7f));
    EXPECT_TRUE(Near(factors, {1, 2, 0.002f}, 1e-7f));
}

TEST(ScaleEdit, WorksAboutThePivot) {
    const QelMatrix& id = kQelIdentity;
    const QelPositionRecord pivot = {10, 0, 0, 0, 0, 0};
    for (bool replace : {false, true}) {
        QelMatrix out1, out2;
        QelVector3 scale;
        QelPositionRecord position;
        QelMatrixComposePivotEdit(Moved({1, 0, 0}), id, {1, 1, 1}, Moved({0, 1, 0}), id, {2, 2, 2},
                                  Moved({0, 0, 1}), id, pivot, replace, &out1, &out2, &scale,
                                  &position);
        EXPECT_TRUE(Near(scale, {2, 2, 2}));
        EXPECT_TRUE(Near(out1, Moved({1, 1, replace ? 0.0f : 1.0f})));
        EXPECT_TRUE(Near(out2, Moved({-10, 0, replace ? 0.0f : 1.0f}) * Scaled({2, 2, 2})));
        EXPECT_EQ(position.x, 0);
    }
}
