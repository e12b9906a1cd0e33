/*
 * Checks the matrix functions that write their result through a pointer. Besides the values, the
 * tests pin down what each function leaves in the output when it fails, which differs: some write
 * the identity, some leave it untouched, and one inversion stores its result all the same. Several
 * calls use one matrix as input and output. Angles are in degrees here, and the w of a float4
 * tells points from directions.
 */
#include "math/matrix/QelSSEMatrix.h"

#include "ReportedMessages.h"
#include "SSEChecks.h"

namespace {

const QelSSEMatrix kIdentity = QelSSEMatrix::Identity();

QelSSEMatrix Sample(Samples* samples) {
    QelSSEMatrix m;
    // The indices divisible by 5 are the diagonal, whose values land between 2 and 4 while the
    // others stay between -1 and 1. That draws the samples away from flat matrices.
    for (int i = 0; i < 16; ++i)
        m[i] = samples->Next(-1, 1) + (i % 5 == 0 ? 3.0f : 0.0f);
    return m;
}

} // namespace

TEST(SSEMatrixInverse, UndoesAnyMatrixFromAnyAddress) {
    Samples samples;
    for (int i = 0; i < 100; ++i) {
        const QelSSEMatrix m = Sample(&samples);
        // A struct of floats is promised just the alignment of a float, and the member in front
        // moves the values on by 4 bytes. Loads that need 16-byte alignment could fail here.
        struct {
            float shift;
            float values[16];
        } unaligned;
        QelSSEMatrixCopyFloats(unaligned.values, m);

        QelSSEMatrix inverse, inPlace = m;
        ASSERT_TRUE(QelSSEMatrixInvert(unaligned.values, &inverse, 1e-6f));
        EXPECT_TRUE(Near(inverse * m, kIdentity));
        // Source and target are the same, so all values must be read before the first is written.
        ASSERT_TRUE(QelSSEMatrixInvert(inPlace, &inPlace, 1e-6f));
        EXPECT_TRUE(Near(inPlace, inverse, 0));
    }
}

TEST(SSEMatrixInverse, LooksAtTheReciprocalOfTheDeterminant) {
    QelSSEMatrix inverse;
    // The determinant is 0 and its reciprocal infinite, which fails although it isn't below the
    // limit.
    EXPECT_FALSE(QelSSEMatrixInvert(QelSSEMatrix::Scaling(1, 0, 1), &inverse, 1e-22f));
    // The output is written even on failure, so callers have to look at the result of the call.
    EXPECT_FALSE(std::isfinite(inverse[0]));

    // A large determinant counts as a failure though the inverse is right.
    EXPECT_FALSE(QelSSEMatrixInvert(QelSSEMatrix::Scaling(1000, 1000, 1000), &inverse, 1e-6f));
    EXPECT_TRUE(Near(inverse, QelSSEMatrix::Scaling(0.001f, 0.001f, 0.001f), 1e-8f));
}

TEST(SSEMatrixInverse, HoldsTinyDeterminantsInDoublePrecision) {
    ReportedMessages reports;
    QelSSEMatrix inverse = kIdentity;
    // The determinant is 1e-54, which a float would round to 0, and it lies above the limit of
    // 1e-64.
    EXPECT_TRUE(
        QelSSEMatrixInvertDouble(&inverse, QelSSEMatrix::Scaling(1e-18f, 1e-18f, 1e-18f), 1e-64));
    EXPECT_FLOAT_EQ(inverse[5], 1e18f);

    // Set back to a known value to show that this function, unlike the one above, leaves the
    // output alone when it fails.
    inverse = kIdentity;
    EXPECT_FALSE(QelSSEMatrixInvertDouble(&inverse, QelSSEMatrix::Scaling(1, 1, 0), 1e-64));
    EXPECT_TRUE(Near(inverse, kIdentity, 0));
    EXPECT_EQ(reports.Count("Failed to invert matrix with double precision!"), 1);
}

TEST(SSEMatrixProduct, LetsTheLastMatrixActFirst) {
    const QelSSEMatrix move = QelSSEMatrix::Translation(1, 2, 3);
    const QelSSEMatrix scale = QelSSEMatrix::Scaling(2, 2, 2);
    QelSSEMatrix out;
    QelSSEMatrixMultiply(&out, move, scale);
    // The point is scaled to (2, 2, 2) first and then moved.
    EXPECT_TRUE(Near(out * Point(1, 1, 1), Point(3, 4, 5)));

    QelSSEMatrix operand = move; // the output may be any operand
    // Move, scale, move takes the origin to (1, 2, 3), (2, 4, 6) and (3, 6, 9). Writing the target
    // too early would spoil the last operand.
    QelSSEMatrixMultiply(&operand, operand, scale, operand);
    EXPECT_TRUE(Near(operand * Point(0, 0, 0), Point(3, 6, 9)));
}

TEST(SSEMatrixProduct, ReadsListsUpToTheirEnd) {
    const QelSSEMatrix scale = QelSSEMatrix::Scaling(2, 1, 1);
    const QelSSEMatrix* s = &scale;
    QelSSEMatrix out;
    // The null pointer ends the list, so two factors of 2 count and the one behind it doesn't.
    QelSSEMatrixMultiply(&out, {s, s, nullptr, s});
    EXPECT_EQ(out[0], 4);
    // The list has 33 entries and 32 are multiplied: 2 to the power of 32 is 4294967296.
    QelSSEMatrixMultiply(&out, {s, s, s, s, s, s, s, s, s, s, s, s, s, s, s, s, s,
                                s, s, s, s, s, s, s, s, s, s, s, s, s, s, s, s});
    EXPECT_EQ(out[0], 4294967296.0f) << "the 33rd doesn't count";

    ReportedMessages reports;
    const QelSSEMatrix before = out;
    // Neither an empty list nor a missing target changes the matrix, and each logs its own
    // message.
    QelSSEMatrixMultiply(&out, {});
    QelSSEMatrixMultiply(nullptr, {s});
    EXPECT_TRUE(Near(out, before, 0));
    EXPECT_EQ(reports.Count("Improper usage of a SSE Matrix multiplication function! -Vosk"), 1);
    EXPECT_EQ(reports.Count("NULL argument for matrix product result ptr! -Vosk"), 1);
}

TEST(SSEMatrixRotation, TurnsCounterClockwiseAboutAnAxisOrALine) {
    QelSSEMatrix m;
    // The length of 5 has no influence on the angle.
    QelSSEMatrixRotation(&m, 90, Direction(0, 0, 5));
    EXPECT_TRUE(Near(m * Point(1, 0, 0), Point(0, 1, 0)));

    // Half a turn about the line at x = 1 takes the origin to the other side, to x = 2.
    EXPECT_TRUE(QelSSEMatrixRotationAboutLine(&m, 180, Point(1, 0, 0), Direction(0, 0, 1)));
    EXPECT_TRUE(Near(m * Point(0, 0, 0), Point(2, 0, 0)));
    EXPECT_TRUE(QelSSEMatrixRotationAboutLine(&m, 90, Point(0, 1, 7), Direction(-2, 0, 0)));
    EXPECT_TRUE(Near(m * Point(0, 2, 7), Point(0, 1, 6)));
}

TEST(SSEMatrixRotation, NeedsADirection) {
    ReportedMessages reports;
    QelSSEMatrix m;
    // A w of 1 marks a point, which is refused as an axis. Like the axis below, which is too
    // short, it gives the identity and a message.
    QelSSEMatrixRotation(&m, 90, Point(0, 0, 1));
    EXPECT_TRUE(Near(m, kIdentity, 0));
    QelSSEMatrixRotation(&m, 90, Direction(0, 0, 1e-4f));
    EXPECT_TRUE(Near(m, kIdentity, 0));
    EXPECT_EQ(reports.Count("Bad Direction Vector! -Vosk"), 2);
    // This function also returns false, so a caller can tell the identity from a real turn.
    EXPECT_FALSE(QelSSEMatrixRotationAboutLine(&m, 90, Point(1, 0, 0), Direction(0, 0, 0)));
    EXPECT_TRUE(Near(m, kIdentity, 0));
}

TEST(SSEMatrixLookAt, MakesARigidCameraFrame) {
    const struct {
        float4 start, target, up;
    } cases[] = {
        {Point(1, 2, 3), Point(4, -2, 8), Direction(0, 1, 0)},
        {Point(0, 9, 0), Point(0, 0, 0), Direction(0, 3, 0)}, // straight down
        {Point(0, 0, 0), Point(0, 0, -1e-4f), Direction(0, 1, 0)},
    };
    for (const auto& [start, target, up] : cases) {
        QelSSEMatrix m;
        QelSSEMatrixLookAt(&m, start, target, up);
        EXPECT_TRUE(Near(m * Point(0, 0, 0), start));
        // The low limit lets the view of the last case through, which is just 1e-4 long.
        const float4 view = QelSSENormalizedOrZero(target - start, 1e-16f);
        EXPECT_TRUE(Near(m * Direction(0, 0, -1), view));
        // The cross product of x and y must be z itself; a mirrored frame would give -1.
        EXPECT_NEAR(Dot3(Cross(m.columns[0], m.columns[1]), m.columns[2]), 1, 1e-5f);
        // Looking straight down makes this about 0, so rounding may take it slightly below.
        EXPECT_GE(Dot3(m.columns[1], up), -1e-5f);
    }

    ReportedMessages reports;
    QelSSEMatrix m;
    // Without a direction to look in the result is the identity, and the start isn't kept as a
    // translation.
    QelSSEMatrixLookAt(&m, Point(1, 1, 1), Point(1, 1, 1), Direction(0, 1, 0));
    EXPECT_TRUE(Near(m, kIdentity, 0));
    EXPECT_EQ(reports.Count("Bad Input Vector! -Vosk"), 1);
}

TEST(SSEPerpendicularBasis, GivesUnitDirectionsForEveryLength) {
    float4 u, v;
    QelSSEPerpendicularBasis(Direction(0, 0, 2), &u, &v);
    EXPECT_TRUE(Near(u, Direction(-std::sqrt(0.5f), -std::sqrt(0.5f), 0)));
    // The short vector checks that the result doesn't depend on the length of n; its square is
    // just 1e-12.
    for (const float4& n : {Direction(3, 1, -2), Direction(0, -1e-6f, 0), Direction(1, 1, 1)}) {
        QelSSEPerpendicularBasis(n, &u, &v);
        EXPECT_NEAR(Dot4(u, u), 1, 1e-5f);
        EXPECT_NEAR(Dot4(v, v), 1, 1e-5f);
        EXPECT_NEAR(Dot4(u, v), 0, 1e-5f);
        EXPECT_NEAR(Dot4(u, n), 0, 1e-5f);
        EXPECT_NEAR(Dot4(v, n), 0, 1e-5f);
    }
    // A zero vector has no perpendicular plane, so the x and y axes are given as they are.
    QelSSEPerpendicularBasis(Direction(0, 0, 0), &u, &v);
    EXPECT_TRUE(Near(u, Direction(1, 0, 0), 0));
    EXPECT_TRUE(Near(v, Direction(0, 1, 0), 0));
}

TEST(SSEMatrixPositions, SurviveTheWayThereAndBack) {
    const QelPositionRecord position = {1, 2, 3, 20, -30, 40};
    QelSSEMatrix m;
    QelSSEMatrixFromPosition(&m, position);
    QelPositionRecord back;
    // The doubled size must not disturb the angles, so the function has to take the scale off
    // itself.
    QelSSEMatrixToPosition(&back, m * QelSSEMatrix::Scaling(2, 2, 2));
    EXPECT_TRUE(Near(&back.x, &position.x, 6, 1e-4f));

    float4 translation, angles, scale;
    // Translation, angles in degrees and scale come back with a w of 0, which the comparisons with
    // directions include.
    QelSSEMatrixDecomposeSSE(m * QelSSEMatrix::Scaling(2, 3, 4), {0, 0, 0}, &translation, &angles,
                             &scale);
    EXPECT_TRUE(Near(translation, Direction(1, 2, 3), 1e-4f));
    EXPECT_TRUE(Near(angles, Direction(20, -30, 40), 1e-4f));
    EXPECT_TRUE(Near(scale, Direction(2, 3, 4), 1e-4f));
}

TEST(SSEMatrixBuilders, TurnModelsUpright) {
    QelSSEMatrix m;
    QelSSEMatrixSceneUp(&m, 0);
    EXPECT_TRUE(Near(m * Direction(0, 0, 1), Direction(0, 1, 0)));
    QelSSEMatrixSceneUp(&m, 1);
    EXPECT_TRUE(Near(m, kIdentity, 0));
    // The inverse goes the other way: for 1 it takes y up to z.
    QelSSEMatrixSceneUpInverse(&m, 1);
    EXPECT_TRUE(Near(m * Direction(0, 1, 0), Direction(0, 0, 1)));
}

TEST(SSEMatrixBuilders, MapRectanglesOntoEachOther) {
    QelSSEMatrix m;
    // The first two numbers are top and left, so the origin goes to x = 20 and y = 10.
    ASSERT_TRUE(QelSSEMatrixRectToRect(&m, {0, 0, 100, 200}, {10, 20, 60, 120}));
    EXPECT_TRUE(Near(m * Point(0, 0, 0), Point(20, 10, 0)));
    EXPECT_TRUE(Near(m * Point(200, 100, 0), Point(120, 60, 0)));

    const QelSSEMatrix before = m;
    // The source has a height of 0. The call fails and must leave the earlier matrix as it was.
    EXPECT_FALSE(QelSSEMatrixRectToRect(&m, {5, 0, 5, 10}, {0, 0, 10, 10}));
    EXPECT_TRUE(Near(m, before, 0));
}
