/*
 * Checks two kinds of axis-aligned boxes. The one with nine values stores a centre beside the
 * limits of each axis, so the tests cover values that contradict each other, unset boxes and flat
 * axes. The other grows by points and transformed boxes, shrinks against planes and measures along
 * rays; it starts out invalid and becomes invalid again when nothing is left.
 */
#include "math/shapes/QelBoundingBox.h"

#include "MatrixChecks.h"
#include "ReportedMessages.h"
#include "math/shapes/QelSSEBoundingBox.h"

namespace {

// Minimum, maximum and centre for x, then for y, then for z.
constexpr QelBoundingBox9 kUnitBox = {0, 1, 0.5f, 0, 1, 0.5f, 0, 1, 0.5f};

} // namespace

TEST(BoundingBox9, IsUnsetOnlyWhenAllNineValuesAre) {
    constexpr float u = kQelUnsetBoxValue;
    QelBoundingBox9 box = {u, u, u, u, u, u, u, u, u};
    EXPECT_FALSE(IsSet(box));
    box.yCentre = 0;
    EXPECT_TRUE(IsSet(box));
}

TEST(BoundingBox9, ReportsItsFirstBadAxis) {
    EXPECT_FALSE(IsBad(kUnitBox));
    ReportedMessages reports;
    QelBoundingBox9 box = kUnitBox;
    // Outside the range from 0 to 1. The NaN in z is bad as well, but the check stops at y, hence
    // a single message.
    box.yCentre = 2;
    box.zMin = NAN;
    EXPECT_TRUE(IsBad(box));
    EXPECT_EQ(reports.Count("The box has an invalid range along y"), 1);
    EXPECT_EQ(reports.Count(), 1);
}

TEST(BoundingBox9, GetsAnExtentOnFlatAxes) {
    QelBoundingBox9 box = kUnitBox;
    box.zMin = box.zMax = box.zCentre = 5;
    EXPECT_EQ(CountFlatAxes(box), 1);
    const QelBoundingBox9 inflated = WithoutFlatAxes(box).value();
    EXPECT_FLOAT_EQ(inflated.zMin, 5 - 0.0001f);
    EXPECT_FLOAT_EQ(inflated.zMax, 5 + 0.0001f);
    EXPECT_EQ(inflated.xMax, 1);

    // So far out that 0.0001 is less than the distance of two floats.
    box.zMin = box.zMax = box.zCentre = 50000;
    EXPECT_EQ(CountFlatAxes(WithoutFlatAxes(box).value()), 0);

    // Now the minimum of x exceeds its maximum. Such a box counts as flat on all three axes and
    // can't be given an extent.
    box.xMin = 2;
    EXPECT_EQ(CountFlatAxes(box), 3);
    EXPECT_FALSE(WithoutFlatAxes(box));
}

TEST(BoundingBox9, HasTwelveDifferentEdgesAlongTheAxes) {
    QelVector3 sum = {0, 0, 0};
    for (const auto& [start, end] : EdgesOf(kUnitBox)) {
        EXPECT_EQ(Length(end - start), 1);
        sum += start + end;
    }
    // Each corner belongs to three edges, and four corners have a 1 on a given axis, which makes
    // 12.
    EXPECT_TRUE(Near(sum, QelVector3{12, 12, 12}, 0));
}

TEST(SSEBoundingBox, GrowsFromNothingByWhatItIsGiven) {
    QelSSEBoundingBox box;
    EXPECT_FALSE(box.IsValid());
    box.ExtendByPoint(Point(1, 2, 3));
    // A point with a NaN leaves the box as it was.
    box.ExtendByPoint(Point(NAN, 2, 3));
    EXPECT_TRUE(Near(box.min, Point(1, 2, 3), 0));
    EXPECT_TRUE(Near(box.max, Point(1, 2, 3), 0));

    QelSSEBoundingBox turned;
    turned.ExtendByTransformedBox(RotationZ(0.78539816f),
                                  QelSSEBoundingBox(Point(-1, -1, -1), Point(1, 1, 1)));
    // An eighth of a turn takes the corner (1, 1) to (0, r), so the new box reaches r in x and y.
    const float r = std::sqrt(2.0f);
    EXPECT_TRUE(Near(turned.Corner(5), Point(r, -r, 1)));
    EXPECT_TRUE(Near(turned.Centre(), Point(0, 0, 0)));
}

TEST(SSEBoundingBox, KeepsWhatIsInFrontOfAPlane) {
    // The part where x * a + y * b + z * c + d is at least 0 stays. The last plane leaves a
    // triangle that ends at x = 1 and y = 0.75, and the box shrinks to fit it.
    const struct {
        float4 plane, min, max;
    } cases[] = {
        {{1, 0, 0, -1}, Point(1, 0, 0), Point(2, 2, 2)},
        {{1, 0, 0, 1}, Point(0, 0, 0), Point(2, 2, 2)},
        {{-1, 0, 0, 0}, Point(0, 0, 0), Point(0, 2, 2)},               // touches
        {{-0.6f, -0.8f, 0, 0.6f}, Point(0, 0, 0), Point(1, 0.75f, 2)}, // cuts a corner off
    };
    for (const auto& [plane, min, max] : cases) {
        QelSSEBoundingBox box = QelSSEBoundingBox(Point(0, 0, 0), Point(2, 2, 2));
        box.ClipAgainstPlane(plane);
        EXPECT_TRUE(Near(box.min, min));
        EXPECT_TRUE(Near(box.max, max));
    }
    QelSSEBoundingBox box = QelSSEBoundingBox(Point(0, 0, 0), Point(2, 2, 2));
    box.ClipAgainstPlane({1, 0, 0, -3});
    EXPECT_FALSE(box.IsValid());
}

TEST(SSEBoundingBox, MeasuresToTheMiddleOfARaysWayThroughIt) {
    const QelSSEBoundingBox box = QelSSEBoundingBox(Point(0, 0, 0), Point(1, 1, 1));
    // The first ray enters after 5 and leaves after 6, so the middle is at 5.5. From inside, the
    // way starts behind the origin and the exit counts instead.
    const struct {
        float4 origin;
        float distance;
    } cases[] = {
        {Point(0.5f, 0.5f, -5), 5.5f},
        {Point(0.5f, 0.5f, 0.5f), 0.5f}, // from inside, to where it leaves
        {Point(7, 0, -5), 5.5f},         // beside the box
    };
    for (const auto& [origin, distance] : cases)
        EXPECT_NEAR(box.DistanceToMiddleAlongRay(origin, Direction(0, 0, 1)), distance, 1e-5f);
}
