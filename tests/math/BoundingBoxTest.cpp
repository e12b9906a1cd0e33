#include "math/shapes/QelBoundingBox.h"

#include "ReportedMessages.h"
#include "SSEChecks.h"
#include "math/QelVector.h"
#include "math/shapes/QelSSEBoundingBox.h"

namespace {

constexpr QelBoundingBox9 kUnitBox = {0, 1, 0.5f, 0, 1, 0.5f, 0, 1, 0.5f};

QelSSEBoundingBox Box(const float4& min, const float4& max) {
    const float4 points[2] = {min, max};
    QelSSEBoundingBox box;
    box.SetFromPoints(points);
    return box;
}

} // namespace

TEST(BoundingBox9, IsUnsetOnlyWhenAllNineValuesAre) {
    constexpr float u = kQelUnsetBoxValue;
    QelBoundingBox9 box = {u, u, u, u, u, u, u, u, u};
    EXPECT_FALSE(QelBoundingBox9IsSet(box));
    box.yCentre = 0;
    EXPECT_TRUE(QelBoundingBox9IsSet(box));
}

TEST(BoundingBox9, ReportsItsFirstBadAxis) {
    EXPECT_FALSE(QelBoundingBoxIsBad(kUnitBox));
    ReportedMessages reports;
    QelBoundingBox9 box = kUnitBox;
    box.yCentre = 2;
    box.zMin = NAN;
    EXPECT_TRUE(QelBoundingBoxIsBad(box));
    EXPECT_EQ(reports.Count("Bad Y Bbox Range "), 1);
    EXPECT_EQ(reports.Count(), 1);
}

TEST(BoundingBox9, GetsAnExtentOnFlatAxes) {
    QelBoundingBox9 box = kUnitBox;
    box.zMin = box.zMax = box.zCentre = 5;
    EXPECT_EQ(QelBoundingBoxCountFlatAxes(box), 1);
    EXPECT_TRUE(QelBoundingBoxInflateFlatAxes(&box));
    EXPECT_FLOAT_EQ(box.zMin, 5 - 0.0001f);
    EXPECT_FLOAT_EQ(box.zMax, 5 + 0.0001f);
    EXPECT_EQ(box.xMax, 1);

    // So far out that 0.0001 is less than the distance of two floats.
    box.zMin = box.zMax = box.zCentre = 50000;
    EXPECT_TRUE(QelBoundingBoxInflateFlatAxes(&box));
    EXPECT_EQ(QelBoundingBoxCountFlatAxes(box), 0);

    box.xMin = 2;
    EXPECT_EQ(QelBoundingBoxCountFlatAxes(box), 3);
    EXPECT_FALSE(QelBoundingBoxInflateFlatAxes(&box));
}

TEST(BoundingBox9, HasTwelveDifferentEdgesAlongTheAxes) {
    QelVector3 starts[12], ends[12];
    QelBoundingBox9ToEdgeLines(kUnitBox, starts, ends);
    QelVector3 sum = {0, 0, 0};
    for (int i = 0; i < 12; ++i) {
        const QelVector3 way = {ends[i].x - starts[i].x, ends[i].y - starts[i].y,
                                ends[i].z - starts[i].z};
        EXPECT_EQ(QelVectorLength(way), 1);
        sum = {sum.x + starts[i].x + ends[i].x, sum.y + starts[i].y + ends[i].y,
               sum.z + starts[i].z + ends[i].z};
    }
    EXPECT_TRUE(Near(sum, QelVector3{12, 12, 12}, 0));
}

TEST(SSEBoundingBox, GrowsFromNothingByWhatItIsGiven) {
    QelSSEBoundingBox box;
    EXPECT_FALSE(box.IsValid());
    box.ExtendByPoint(Point(1, 2, 3));
    box.ExtendByPoint(Point(NAN, 2, 3));
    EXPECT_TRUE(Near(box.min, Point(1, 2, 3), 0));
    EXPECT_TRUE(Near(box.max, Point(1, 2, 3), 0));

    QelSSEMatrix turn;
    QelSSEMatrixRotation(&turn, 45, Direction(0, 0, 1));
    QelSSEBoundingBox turned;
    turned.ExtendByTransformedBox(turn, Box(Point(-1, -1, -1), Point(1, 1, 1)));
    turned.UpdateCorners();
    const float r = std::sqrt(2.0f);
    EXPECT_TRUE(Near(turned.corners[5], Point(r, -r, 1)));
    EXPECT_TRUE(Near(turned.centre, Point(0, 0, 0)));
}

TEST(SSEBoundingBox, KeepsWhatIsInFrontOfAPlane) {
    const struct {
        float4 plane, min, max;
    } cases[] = {
        {{1, 0, 0, -1}, Point(1, 0, 0), Point(2, 2, 2)},
        {{1, 0, 0, 1}, Point(0, 0, 0), Point(2, 2, 2)},
        {{-1, 0, 0, 0}, Point(0, 0, 0), Point(0, 2, 2)},               // touches
        {{-0.6f, -0.8f, 0, 0.6f}, Point(0, 0, 0), Point(1, 0.75f, 2)}, // cuts a corner off
    };
    for (const auto& [plane, min, max] : cases) {
        QelSSEBoundingBox box = Box(Point(0, 0, 0), Point(2, 2, 2));
        box.ClipAgainstPlane(plane);
        EXPECT_TRUE(Near(box.min, min));
        EXPECT_TRUE(Near(box.max, max));
    }
    QelSSEBoundingBox box = Box(Point(0, 0, 0), Point(2, 2, 2));
    box.ClipAgainstPlane({1, 0, 0, -3});
    EXPECT_FALSE(box.IsValid());
}

TEST(SSEBoundingBox, MeasuresToTheMiddleOfARaysWayThroughIt) {
    const QelSSEBoundingBox box = Box(Point(0, 0, 0), Point(1, 1, 1));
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
