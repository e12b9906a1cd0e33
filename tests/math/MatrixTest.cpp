#include "math/matrix/QelMatrix.h"

#include <gtest/gtest.h>

#include <limits>
#include <numbers>

#include "MatrixChecks.h"
#include "ReportedMessages.h"
#include "math/QelVector.h"

namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
constexpr float kPi = std::numbers::pi_v<float>;

QelVector3 Mapped(const QelMatrix& m, const QelVector3& p) {
    QelVector3 out;
    QelMatrixTransformPoint(m, p, &out);
    return out;
}

} // namespace

TEST(Matrix, ProductsDifferInTheirOrder) {
    const QelMatrix turn = Turned({0, 0, kPi / 2}), move = Moved({5, 0, 0});
    QelMatrix turnFirst, turnLast;
    QelMatrixMultiply(turn, move, &turnFirst);
    QelMatrixMultiplyList(&turnLast, turn, move);
    EXPECT_TRUE(Near(Mapped(turnFirst, {1, 0, 0}), {5, 1, 0}));
    EXPECT_TRUE(Near(Mapped(turnLast, {1, 0, 0}), {0, 6, 0}));

    // The output may be an operand.
    QelMatrix a = turn, b = move;
    QelMatrixMultiplyInPlace(&a, move);
    QelMatrixMultiply(turn, b, &b);
    EXPECT_TRUE(Near(a, turnFirst, 0));
    EXPECT_TRUE(Near(b, turnFirst, 0));
    a = turn;
    QelMatrixMultiplyList(&a, move, a, move, a);
    EXPECT_TRUE(Near(a, move * turn * move * turn));
}

TEST(Matrix, RotationsAreRightHanded) {
    const float quarter = kPi / 2;
    EXPECT_TRUE(Near(Mapped(Turned({quarter, 0, 0}), {0, 1, 0}), {0, 0, 1}));
    EXPECT_TRUE(Near(Mapped(Turned({0, quarter, 0}), {0, 0, 1}), {1, 0, 0}));
    EXPECT_TRUE(Near(Mapped(Turned({0, 0, quarter}), {1, 0, 0}), {0, 1, 0}));
    // About x first and z last.
    EXPECT_TRUE(Near(Turned({0.3f, 0.4f, 0.5f}),
                     Turned({0, 0, 0.5f}) * Turned({0, 0.4f, 0}) * Turned({0.3f, 0, 0})));
    EXPECT_TRUE(Near(Turned({0, 0, 0}), kQelIdentity, 0));

    QelMatrix m;
    QelMatrixFromAngles({0.3f, 0.4f, 0.5f}, &m);
    EXPECT_TRUE(Near(m, Turned({0.3f, 0, 0.5f})));
    QelMatrixFromAxisAngle({0, -2, 0, 0.7f}, &m);
    EXPECT_TRUE(Near(m, Turned({0, -0.7f, 0})));
    QelMatrixFromAxisAngle({0, 0, 0, 0.7f}, &m);
    EXPECT_TRUE(Near(m, Turned({0, 0, 0.7f})));
    QelMatrixFromAxisAngle({1, 1, 1, 2 * kPi / 3}, &m); // exchanges the axes
    EXPECT_TRUE(Near(Mapped(m, {1, 2, 3}), {3, 1, 2}));
}

TEST(Matrix, ScaleAndTranslationActLast) {
    const QelMatrix m = Moved({1, 2, 3}) * Turned({0.1f, 0.2f, 0.3f});
    QelMatrix out;
    QelMatrixApplyScale(m, {2, 3, 4}, &out);
    EXPECT_TRUE(Near(out, Scaled({2, 3, 4}) * m));
    QelMatrixApplyTranslation(m, {2, 3, 4}, &out);
    EXPECT_TRUE(Near(out, Moved({2, 3, 4}) * m));
}

TEST(Matrix, InvertsAffineMatrices) {
    Samples samples;
    for (int i = 0; i < 200; ++i) {
        QelVector3 scale = samples.Vector(0.2f, 3);
        if (i % 2) scale.y = -scale.y;
        const QelMatrix m =
            Moved(samples.Vector(-5, 5)) * Turned(samples.Vector(-3, 3)) * Scaled(scale);
        EXPECT_EQ(QelMatrixIsMirroring(m), i % 2 == 1);
        EXPECT_NEAR(QelMatrixDeterminant3x3(m), scale.x * scale.y * scale.z, 1e-4);

        QelMatrix inverse, other = m;
        QelMatrixInvert(m, &inverse);
        EXPECT_TRUE(Near(m * inverse, kQelIdentity, 1e-4f));

        other[3] = kNaN, other[7] = 7, other[15] = 0; // the projective row doesn't count
        QelMatrixInverse(other, &other);
        EXPECT_TRUE(Near(other, inverse, 0));
    }
}

TEST(Matrix, ReportsSingularMatrices) {
    const QelMatrix cases[] = {Turned({1, 2, 3}) * Scaled({1, 0, 1}), Scaled({0, 0, 0}),
                               Scaled({1e-13f, 1e-13f, 1e-13f})};
    for (const QelMatrix& m : cases) {
        ReportedMessages messages;
        QelMatrix out = Moved({1, 2, 3});
        QelMatrixInverse(m, &out);
        EXPECT_EQ(messages.Count("[ false ]\n - Cannot invert QelMatrix -"), 1);
        EXPECT_TRUE(Near(out, Moved({1, 2, 3}), 0));
        QelMatrixInvert(m, &out);
        EXPECT_EQ(messages.Count(), 2);
        EXPECT_TRUE(Near(out, kQelIdentity, 0));
    }
}

TEST(Matrix, ProjectionsMapTheViewVolumeToTheCube) {
    for (bool ortho : {false, true}) {
        QelMatrix m;
        ASSERT_TRUE(QelMatrixProjection(&m, -1, 3, -2, 1, 2, 10, ortho));
        const float farScale = ortho ? 1 : 5;
        const QelVector3 points[2] = {{-1, 1, -2}, {3 * farScale, -2 * farScale, -10}};
        const QelVector3 corners[2] = {{-1, 1, -1}, {1, -1, 1}};
        for (int i = 0; i < 2; ++i) {
            QelVector4 p;
            QelMatrixTransformPointW(m, points[i], &p);
            EXPECT_TRUE(Near({p.x / p.w, p.y / p.w, p.z / p.w}, corners[i]));
        }
    }
}

TEST(Matrix, ProjectionsReportBadValues) {
    struct Case {
        float left, right, bottom, top, near, far;
        const char* message;
    };
    const Case cases[] = {
        {1, 1, 2, 2, 3, 3, "Suspicious left-right values!"},
        {0, 1, 2, 2, 3, 3, "Suspicious bottom-top values!"},
        {0, 1, 0, 2, 3, 3, "Suspicious near-far values!"},
        {0, 1, 0, 2, 1, kNaN, "Bad floats in projection matrix!"},
    };
    for (const Case& c : cases) {
        ReportedMessages messages;
        QelMatrix m = {};
        EXPECT_FALSE(
            QelMatrixProjection(&m, c.left, c.right, c.bottom, c.top, c.near, c.far, false));
        EXPECT_TRUE(Near(m, kQelIdentity, 0));
        EXPECT_EQ(messages.Count(), 1);
        EXPECT_EQ(messages.Count(c.message), 1);
    }
    ReportedMessages messages;
    EXPECT_FALSE(QelMatrixProjection(nullptr, 0, 1, 0, 1, 1, 2, false));
    EXPECT_EQ(messages.Count("Bad result matrix pointer!"), 1);
}

TEST(Matrix, CameraFramesLookAtTheTarget) {
    struct Case {
        QelVector3 eye, target, up;
    };
    const Case cases[] = {
        {{1, 2, 3}, {4, -2, 5}, {0, 1, 0}},
        {{0, 0, 5}, {0, 0, 0}, {0, 0, 1}}, // along up
        {{0, 0, 0}, {7, 0, 0}, {2, 0, 0}},
        {{1, 0, 0}, {3, 4, 0}, {-1, -2, 0}},
    };
    for (const Case& c : cases) {
        QelMatrix frames[2];
        EXPECT_EQ(QelMatrixCameraToWorld(c.eye, c.target, c.up, &frames[0]), 0);
        QelMatrixFromEyeAndTarget(c.eye, c.target, &frames[1]);
        QelVector3 ahead;
        QelVectorSubtract(c.target, c.eye, &ahead);
        QelVectorNormalizeExact(&ahead);
        for (const QelMatrix& m : frames) {
            QelVector3 eye, target, direction;
            QelMatrixGetEyeAndTarget(m, &eye, &target);
            QelVectorSubtract(target, eye, &direction);
            EXPECT_TRUE(Near(eye, c.eye, 0));
            EXPECT_TRUE(Near(direction, ahead, 0.002f));
            EXPECT_NEAR(QelMatrixDeterminant3x3(m), 1, 0.01);
        }
    }
    QelMatrix upright;
    QelMatrixCameraToWorld({0, 0, 5}, {0, 0, 0}, {0, 1, 0}, &upright);
    EXPECT_TRUE(Near(upright, Moved({0, 0, 5}), 0.004f));
}

TEST(Matrix, AimTurnsTheDirectionOntoZ) {
    Samples samples;
    for (int i = 0; i < 50; ++i) {
        const QelVector3 from = samples.Vector(-5, 5), to = samples.Vector(-5, 5);
        const QelVector3 third = i % 2 ? from : samples.Vector(-5, 5);
        QelMatrix m;
        QelMatrixAimFromTo(&m, from, to, third);
        QelVector3 d;
        QelVectorSubtract(to, from, &d);
        const float length = QelVectorLength(d);
        QelRotateVectorInPlace(m, &d);
        EXPECT_TRUE(Near(d, {0, 0, length}, 1e-4f));
        EXPECT_NEAR(QelMatrixDeterminant3x3(m), 1, 1e-5);
    }
}

TEST(Matrix, TransformsRectanglesAndBoxes) {
    QelRect rect = {10, 20, 30, 50};
    QelTransformRect(&rect, Scaled({-1, 0.25f, 1}), rect);
    EXPECT_TRUE(rect.top == 3 && rect.left == -50 && rect.bottom == 8 && rect.right == -20);

    QelBoundingBox9 box = {1, 3, 99, 0, 2, 99, -1, 1, 99};
    QelVector3 centre;
    EXPECT_EQ(QelTransformBoundingBox(&centre, &box, box, Turned({0, 0, kPi / 2})), &centre);
    const QelBoundingBox9 expected = {-2, 0, -1, 1, 3, 2, -1, 1, 0};
    EXPECT_TRUE(Near(&box.xMin, &expected.xMin, 9, 1e-5f));
    EXPECT_TRUE(Near(centre, {-1, 2, 0}));
}

TEST(Matrix, PrintsRows) {
    testing::internal::CaptureStdout();
    QelMatrixPrint(Moved({1.5f, -2, 1e30f}));
    std::fflush(stdout);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "1.00000 0.00000 0.00000 1.50000\n"
              "0.00000 1.00000 0.00000 -2.00000\n"
              "0.00000 0.00000 1.00000 1000000015047466219876688855040.00000\n"
              "0.00000 0.00000 0.00000 1.00000\n");
}
