/*
 * Checks the matrix functions on three kinds of evidence: points whose images can be worked out by
 * hand, rules such as a matrix times its inverse being the identity, and bad input that must give
 * an empty result or the identity. The random cases come from Samples, so a failure repeats in the
 * next run. Tests of logged messages create a ReportedMessages first, since it collects just what
 * is logged during its life. Matrices are stored column by column, so element 4 * column + row is
 * the one at that row and column.
 */
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelMatrixDouble.h"

#include <functional>
#include <limits>
#include <numbers>

#include "MatrixChecks.h"
#include "ReportedMessages.h"

namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
constexpr float kPi = std::numbers::pi_v<float>;
const QelSSEMatrix kIdentity = QelSSEMatrix::Identity();

} // namespace

TEST(Matrix, TheLastOfAProductActsFirst) {
    const QelSSEMatrix turn = RotationZ(kPi / 2), move = Translation({5, 0, 0});
    // Turned first, (1, 0, 0) becomes (0, 1, 0) and then moves to (5, 1, 0). In the other order it
    // moves to (6, 0, 0) and turns to (0, 6, 0).
    EXPECT_TRUE(Near(TransformPoint(move * turn, {1, 0, 0}), {5, 1, 0}));
    EXPECT_TRUE(Near(TransformPoint(turn * move, {1, 0, 0}), {0, 6, 0}));

    // The matrices of records take part in it.
    QelMatrix record = turn;
    // The record is operand and target at once, so the product must be complete before it is
    // stored.
    record = move * record;
    EXPECT_TRUE(Near(record, move * turn, 0));
    EXPECT_TRUE(Near(TransformPoint(record, {1, 0, 0}), {5, 1, 0}));
    // A direction ignores the translation of 5, which the point above picks up.
    EXPECT_TRUE(Near(TransformDirection(record, {1, 0, 0}), {0, 1, 0}));
    EXPECT_TRUE(Near(record * Point(1, 0, 0), Point(5, 1, 0)));
}

TEST(Matrix, RotationsAreRightHanded) {
    const float quarter = kPi / 2;
    // The three quarter turns take y to z, z to x and x to y.
    EXPECT_TRUE(Near(TransformPoint(RotationX(quarter), {0, 1, 0}), {0, 0, 1}));
    EXPECT_TRUE(Near(TransformPoint(RotationY(quarter), {0, 0, 1}), {1, 0, 0}));
    EXPECT_TRUE(Near(TransformPoint(RotationZ(quarter), {1, 0, 0}), {0, 1, 0}));
    EXPECT_TRUE(
        Near(RotationXYZ({0.3f, 0.4f, 0.5f}), RotationZ(0.5f) * RotationY(0.4f) * RotationX(0.3f)));

    // The length of the axis doesn't count, and a turn about -y is the opposite turn about y.
    EXPECT_TRUE(Near(RotationAbout({0, -2, 0}, 0.7f), RotationY(-0.7f)));
    // A third of a turn about the diagonal passes x to y, y to z and z to x, so (1, 2, 3) becomes
    // (3, 1, 2).
    const QelSSEMatrix exchange = RotationAbout({1, 1, 1}, 2 * kPi / 3);
    EXPECT_TRUE(Near(TransformPoint(exchange, {1, 2, 3}), {3, 1, 2}));
    // The point lies 1 above the line in y. A quarter turn about -x takes that offset to -z, which
    // gives (0, 1, 7 - 1).
    const QelSSEMatrix about = RotationAboutLine({0, 1, 7}, {-2, 0, 0}, quarter);
    EXPECT_TRUE(Near(TransformPoint(about, {0, 2, 7}), {0, 1, 6}));

    ReportedMessages reports;
    // Without an axis there is no turn: the result is exactly the identity, and the failed check
    // is logged once.
    EXPECT_TRUE(Near(RotationAbout({0, 0, 0}, 0.7f), kIdentity, 0));
    EXPECT_EQ(reports.Count("[ Length(axis) > 0 ]"), 1);
}

TEST(Matrix, InvertsAffineMatrices) {
    Samples samples;
    for (int i = 0; i < 200; ++i) {
        // Factors of at least 0.2 keep the determinant at 0.008 or more in size, well away from a
        // flat matrix.
        QelVector3 scale = samples.Vector(0.2f, 3);
        // Odd rounds mirror y, which makes the determinant negative.
        if (i % 2) scale.y = -scale.y;
        const QelSSEMatrix m = Translation(samples.Vector(-5, 5)) *
                               RotationXYZ(samples.Vector(-3, 3)) * Scaling(scale);
        EXPECT_EQ(IsMirroring(m), i % 2 == 1);
        // Translation and rotation leave the determinant alone, so it is the product of the three
        // factors.
        EXPECT_NEAR(Determinant3x3(m), scale.x * scale.y * scale.z, 1e-4);
        EXPECT_TRUE(Near(m * AffineInverse(m).value(), kIdentity, 1e-4f));
        EXPECT_TRUE(Near(m * Inverse(m).value(), kIdentity, 1e-4f));

        QelSSEMatrix other = m;
        // These are the w values of columns 0, 1 and 3. If one of them entered the sums, the
        // comparison with tolerance 0 would fail.
        other[3] = kNaN, other[7] = 7, other[15] = 0; // the projective row doesn't count
        EXPECT_TRUE(Near(AffineInverse(other).value(), AffineInverse(m).value(), 0));
    }
}

// Scenes are measured in anything from light years to atoms.
TEST(Matrix, InvertsWhatFloatsCanHold) {
    // The determinant is -s * s * s, about 1e-90 or 1e90 in size at the ends. A float can't hold
    // either, although it holds both the matrix and its inverse.
    for (const float s : {1e-30f, 1e-13f, 3e-7f, 1e-3f, 1e3f, 2e7f, 1e13f, 1e30f}) {
        const QelSSEMatrix m = Scaling({s, -s, s}) * RotationZ(0.5f);
        for (const auto& inverse : {Inverse(m), AffineInverse(m)}) {
            ASSERT_TRUE(inverse) << s;
            EXPECT_TRUE(Near(*inverse * m, kIdentity, 1e-5f)) << s;
        }
    }
}

// What the product with the inverse differs from the identity, measured by the sums in it.
double ErrorOfInverse(const QelSSEMatrix& m, const QelSSEMatrix& inverse) {
    double largest = 0;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) {
            // Starting at -1 on the diagonal subtracts the identity. The size starts at 1, so it
            // can't divide by 0.
            double sum = row == column ? -1 : 0, size = 1;
            for (int i = 0; i < 4; ++i) {
                // Multiplied in double, so that the check adds no float rounding of its own. The
                // first factor walks along a row of m, the second down a column of the inverse.
                const double product = double{m[4 * i + row]} * inverse[4 * column + i];
                sum += product;
                size += std::fabs(product);
            }
            // Large products that cancel may leave a larger rest: 1e6 and -1e6 leaving 0.1 count
            // as 0.1 / 2000001, about 5e-8.
            largest = std::max(largest, std::fabs(sum) / size);
        }
    return largest;
}

TEST(Matrix, InvertsAllKindsOfMatrices) {
    Samples samples;
    const auto any = [&] {
        QelSSEMatrix m;
        for (int i = 0; i < 16; ++i)
            m[i] = samples.Next(-1, 1);
        return m;
    };
    const auto view = [&] {
        return Translation(samples.Vector(-99, 99)) * RotationXYZ(samples.Vector(-3, 3));
    };
    // Draws the exponent and not the value, so small and large sizes are equally likely. A reach
    // of 9 covers 1e-9 to 1e9.
    const auto power = [&](float reach) { return std::pow(10.0f, samples.Next(-reach, reach)); };
    const struct {
        const char* kind;
        std::function<QelSSEMatrix()> make;
    } cases[] = {
        {"any", any},
        {"scaled",
         [&] {
             // The axes may differ in length by a factor of up to 1e18, and the minus sign adds a
             // mirror.
             return view() * Scaling({power(9), -power(9), power(9)});
         }},
        {"tiny or huge", [&] { return power(9) * any(); }},
        {"nearly flat",
         [&] {
             QelSSEMatrix m = any();
             // Puts the third column into the plane of the first two but for 1e-5 of its old
             // value, which shrinks the determinant by the same factor.
             m.columns[2] = m.columns[0] - m.columns[1] * 0.7f + m.columns[2] * 1e-5f;
             return m;
         }},
        {"projection of a deep space",
         [&] {
             // The far plane is 500000 times as far away as the near one, which makes the values
             // of the matrix very uneven in size.
             return *PerspectiveProjection({-1e-3f, 1e-3f, -1e-3f, 1e-3f, 2e-3f, 1e3f}) * view();
         }},
    };
    for (const auto& [kind, make] : cases)
        for (int i = 0; i < 1000; ++i) {
            const QelSSEMatrix m = make();
            const auto inverse = Inverse(m);
            // Ends the test at the first failure, since the inverse is read right below.
            ASSERT_TRUE(inverse) << kind;
            ASSERT_LT(ErrorOfInverse(m, *inverse), 1e-4) << kind;
        }
}

// The inverse by hand: the transposed cofactors divided by the determinant.
TEST(MatrixDouble, MinorsMakeTheInverse) {
    Samples samples;
    QelSSEMatrix m;
    for (int i = 0; i < 16; ++i)
        m[i] = samples.Next(-2, 2);
    // Widened before any product is formed, so the minors are free of float rounding.
    const QelMatrixDouble wide = m;
    QelMatrixDouble adjugate;
    double determinant = 0;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            // The signs alternate like a chessboard, with plus at row 0, column 0.
            const double cofactor = ((row + column) % 2 ? -1 : 1) * Minor(wide, row, column);
            // The index transposes: the cofactor of row 1, column 2 goes to element 6, which is
            // row 2, column 1.
            adjugate[4 * row + column] = cofactor;
            // The determinant is expanded along row 0, whose values are the elements 0, 4, 8 and
            // 12.
            if (row == 0) determinant += wide[4 * column] * cofactor;
        }
    }
    EXPECT_TRUE(Near(static_cast<QelSSEMatrix>(adjugate / determinant), Inverse(m).value(), 1e-4f));
    // A number multiplies all 16 values, unlike Scaling, which leaves the last column alone.
    EXPECT_TRUE(Near((0.5f * m).columns[3], 0.5f * m.columns[3], 0)) << "w is scaled, too";
}

TEST(Matrix, HasNoInverseWhenItFlattensSpaceOrIsNoMatrix) {
    // The last case isn't flat, but 1 / 1e-39 is 1e39, and a float ends near 3.4e38.
    const QelSSEMatrix cases[] = {RotationXYZ({1, 2, 3}) * Scaling({1, 0, 1}), Scaling({0, 0, 0}),
                                  Scaling({1, kNaN, 1}), Scaling({1, INFINITY, 1}),
                                  Scaling({1, 1e-39f, 1})}; // its inverse would be infinite
    for (const QelSSEMatrix& m : cases) {
        ReportedMessages messages;
        // Inverse fails silently and AffineInverse logs, so the silent one has to be called and
        // counted first.
        EXPECT_FALSE(Inverse(m));
        EXPECT_EQ(messages.Count(), 0);
        EXPECT_FALSE(AffineInverse(m));
        EXPECT_EQ(messages.Count("The matrix can't be inverted"), 1);
    }
}

TEST(Matrix, RoundingDoesNotMakeAFlatMatrixInvertible) {
    const QelVector3 side = {0.1f, 0.7f, 0.3f};
    // Two axes are the same, so the true determinant is 0, but products of rounded values such as
    // 0.1 can leave a small rest. That rest must not count as a volume.
    QelSSEMatrix flat = FromAxes(side, {0.9f, 0.2f, 0.7f}, side);
    EXPECT_FALSE(AffineInverse(flat));
    // Here one axis is twice another, for the inverse that takes all four rows into account.
    flat = FromAxes({0.3f, -0.6f, 0.7f}, side, 2 * side, {0.9f, 0.2f, 0.4f});
    EXPECT_FALSE(Inverse(flat));
}

TEST(Matrix, ProjectionsMapTheViewVolumeToTheCube) {
    for (bool ortho : {false, true}) {
        // The order is left, right, bottom, top, near, far, with both distances counted along -z.
        const QelViewVolume volume = {-1, 3, -2, 1, 2, 10};
        const auto m = ortho ? OrthographicProjection(volume) : PerspectiveProjection(volume);
        ASSERT_TRUE(m);
        // Seen from the eye the volume widens with distance, 10 / 2 = 5 times from near to far, so
        // the far corner is (15, -10). The orthographic one keeps its width.
        const float farScale = ortho ? 1 : 5;
        const float4 near = *m * Point(-1, 1, -2);
        const float4 far = *m * Point(3 * farScale, -2 * farScale, -10);
        // A perspective result reaches the cube only after the division by w. The near plane lands
        // at z = -1 and the far one at 1.
        EXPECT_TRUE(Near(near / float4(near.w), Point(-1, 1, -1)));
        EXPECT_TRUE(Near(far / float4(far.w), Point(1, -1, 1)));
    }
}

TEST(Matrix, ProjectionsReportBadValues) {
    // The first case has three faults and still logs one message, so the order of the checks
    // matters: sides, then bottom and top, then depth. The last case passes them, but its infinite
    // distance spoils the matrix.
    const struct {
        QelViewVolume volume;
        const char* message;
    } cases[] = {
        {{1, 1, 2, 2, 3, 3}, "The left and right planes are too close"},
        {{0, 1, 2, 2, 3, 3}, "The bottom and top planes are too close"},
        {{0, 1, 0, 2, 3, 3}, "The near and far planes are too close"},
        {{0, 1, 0, 2, 1, INFINITY}, "The projection matrix isn't finite"},
    };
    for (const auto& [volume, message] : cases) {
        ReportedMessages messages;
        EXPECT_FALSE(PerspectiveProjection(volume));
        EXPECT_EQ(messages.Count(), 1);
        EXPECT_EQ(messages.Count(message), 1);
    }
}

TEST(Matrix, CameraFramesLookAtTheTarget) {
    const struct {
        QelVector3 eye, target, up;
    } cases[] = {
        {{1, 2, 3}, {4, -2, 5}, {0, 1, 0}},
        {{0, 0, 5}, {0, 0, 0}, {0, 0, 1}}, // along up
        {{0, 9, 0}, {0, 0, 0}, {0, 3, 0}},
        {{0, 0, 0}, {0, 0, -1e-4f}, {0, 1, 0}},
    };
    for (const auto& [eye, target, up] : cases) {
        // Both forms must give a proper frame, also when the view runs along up and up can't
        // settle the roll.
        for (const QelSSEMatrix& m : {CameraToWorld(eye, target, up), CameraToWorld(eye, target)}) {
            EXPECT_TRUE(Near(TranslationOf(m), eye, 0));
            EXPECT_TRUE(Near(TransformDirection(m, {0, 0, -1}), Normalized(target - eye)));
            // A determinant of 1 rules out a mirrored frame and a change of volume.
            EXPECT_NEAR(Determinant3x3(m), 1, 1e-5);
        }
        // The camera may not stand upside down. When it looks along up the product is about 0,
        // hence the small allowance below it.
        EXPECT_GE(Dot(TransformDirection(CameraToWorld(eye, target, up), {0, 1, 0}), up), -1e-5f);
    }
    // A camera on the z axis that looks down -z with y up needs no turn, just its translation.
    EXPECT_TRUE(Near(CameraToWorld({0, 0, 5}, {0, 0, 0}, {0, 1, 0}), Translation({0, 0, 5})));

    ReportedMessages reports;
    // An eye at its own target gives the bare identity, without the translation to the eye.
    EXPECT_TRUE(Near(CameraToWorld({1, 1, 1}, {1, 1, 1}, {0, 1, 0}), kIdentity, 0));
    EXPECT_EQ(reports.Count("A camera needs a target"), 1);
}

TEST(Matrix, AimTurnsTheDirectionOntoZ) {
    Samples samples;
    for (int i = 0; i < 50; ++i) {
        const QelVector3 from = samples.Vector(-5, 5), to = samples.Vector(-5, 5);
        // In odd rounds the third point coincides with the first and says nothing about the roll;
        // the result must still be a rotation.
        const QelVector3 third = i % 2 ? from : samples.Vector(-5, 5);
        const QelSSEMatrix m = AimFromTo(from, to, third);
        // The direction keeps its length and ends up on the positive z axis.
        EXPECT_TRUE(Near(TransformDirection(m, to - from), {0, 0, Length(to - from)}, 1e-4f));
        EXPECT_NEAR(Determinant3x3(m), 1, 1e-5);
    }
}

TEST(Matrix, TransformsRectanglesAndBoxes) {
    // Rectangles are given as top, left, bottom, right. The mirror turns 20 and 50 into -20 and
    // -50, which must swap to keep left below right, and 2.5 and 7.5 round to 3 and 8.
    const QelRect rect = TransformRect(Scaling({-1, 0.25f, 1}), {10, 20, 30, 50});
    EXPECT_TRUE(rect.top == 3 && rect.left == -50 && rect.bottom == 8 && rect.right == -20);

    // Each axis has its minimum, maximum and centre. The quarter turn makes x from -y, so 0 to 2
    // becomes -2 to 0, and the centres are worked out anew instead of turning the 99s.
    const QelBoundingBox9 box =
        TransformBox(RotationZ(kPi / 2), {1, 3, 99, 0, 2, 99, -1, 1, 99}); // stale centres
    const QelBoundingBox9 expected = {-2, 0, -1, 1, 3, 2, -1, 1, 0};
    EXPECT_TRUE(Near(&box.xMin, &expected.xMin, 9, 1e-5f));
}

TEST(Matrix, TurnsModelsUpright) {
    // With 0 the model's z axis is turned up to y; with 1 it already stands upright.
    EXPECT_TRUE(Near(TransformPoint(SceneUp(0), {0, 0, 1}), {0, 1, 0}));
    EXPECT_TRUE(Near(SceneUp(1), kIdentity, 0));
    EXPECT_TRUE(Near(TransformPoint(SceneUpInverse(1), {0, 1, 0}), {0, 0, 1}));
}

TEST(Matrix, MapsRectanglesOntoEachOther) {
    // Width 200 becomes 100 and height 100 becomes 50, so both axes shrink by half, and the corner
    // moves to left 20, top 10.
    const auto m = RectToRect({0, 0, 100, 200}, {10, 20, 60, 120});
    ASSERT_TRUE(m);
    EXPECT_TRUE(Near(TransformPoint(*m, {0, 0, 0}), {20, 10, 0}));
    EXPECT_TRUE(Near(TransformPoint(*m, {200, 100, 0}), {120, 60, 0}));
    // Top and bottom are both 5, and a height of 0 can't be stretched to another one.
    EXPECT_FALSE(RectToRect({5, 0, 5, 10}, {0, 0, 10, 10}));
}

TEST(Matrix, PrintsRows) {
    testing::internal::CaptureStdout();
    // The large value prints with all its 31 digits before the point, so the output has to have
    // room for them.
    Print(Translation({1.5f, -2, 1e30f}));
    // Text still waiting in the buffer of stdout would be missing from the captured output.
    std::fflush(stdout);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "1.00000 0.00000 0.00000 1.50000\n"
              "0.00000 1.00000 0.00000 -2.00000\n"
              "0.00000 0.00000 1.00000 1000000015047466219876688855040.00000\n"
              "0.00000 0.00000 0.00000 1.00000\n");
}
