/*
 * Checks view volumes with eight corners and six planes, and the plane geometry they rest on.
 * Frustums are made from a projection matrix, optionally for a window of the view, or from a box;
 * they are then used to clip boxes, to be cut into triangles by a plane and to tell where a ray
 * leaves. Most expected values come from a cube from -1 to 1, where they can be worked out by
 * hand. Impossible input yields no result, in some cases with a message.
 */
#include "math/shapes/QelFrustum.h"

#include "MatrixChecks.h"
#include "ReportedMessages.h"
#include "math/shapes/QelPlane.h"

namespace {

QelFrustum Cube() { return MakeFrustum(QelSSEMatrix::Identity()).value(); } // from -1 to 1

// Takes three points per triangle; half the length of the cross product is the area of one. An
// empty list gives 0.
float Area(const std::vector<float4>& triangles) {
    float area = 0;
    for (size_t i = 0; i < triangles.size(); i += 3)
        area += Length(Cross(triangles[i + 1] - triangles[i], triangles[i + 2] - triangles[i])) / 2;
    return area;
}

} // namespace

TEST(Frustum, HasItsPlanesFacingInside) {
    const QelFrustum cube = Cube();
    // Bits 0, 1 and 2 of a corner's number choose the upper end in x, y and z, so corner 5 is high
    // in x and z and low in y.
    EXPECT_TRUE(Near(cube.Corner(0), Point(-1, -1, -1)));
    EXPECT_TRUE(Near(cube.Corner(5), Point(1, -1, 1)));
    EXPECT_TRUE(Near(cube.Centre(), Point(0, 0, 0)));
    // In the order of QelFrustum::Side. Inside the cube each plane gives a positive value: the
    // first is z + 1, which is 0 at z = -1.
    const float4 planes[6] = {{0, 0, 1, 1}, {0, 0, -1, 1}, {0, -1, 0, 1},
                              {0, 1, 0, 1}, {1, 0, 0, 1},  {-1, 0, 0, 1}};
    for (int side = 0; side < QelFrustum::kSideCount; ++side)
        EXPECT_TRUE(Near(cube.Plane(QelFrustum::Side(side)), planes[side]));
}

TEST(Frustum, UnprojectsAPerspectiveViewAndItsWindows) {
    const QelSSEMatrix projection = PerspectiveProjection({-1, 1, -1, 1, 1, 10}).value();
    const auto view = MakeFrustum(projection);
    ASSERT_TRUE(view);
    // The view looks along negative z. It is 1 wide to either side at the near distance of 1, so
    // at the far distance of 10 it is 10 wide.
    EXPECT_TRUE(Near(view->Corner(3), Point(1, 1, -1)));
    EXPECT_TRUE(Near(view->Corner(7), Point(10, 10, -10), 1e-3f));

    // The window starts in the middle of the view, so the left edge on the near side moves from -1
    // to 0.
    const auto rightHalf = MakeFrustum(projection, {.x0 = 0.5f});
    ASSERT_TRUE(rightHalf);
    EXPECT_TRUE(Near(rightHalf->Corner(0), Point(0, -1, -1)));
}

TEST(Frustum, FitsViewsOfAnySize) {
    for (const float size : {1e-6f, 1e-4f, 1.0f, 2e6f, 1e10f}) {
        const auto view =
            MakeFrustum(OrthographicProjection({-size, size, -size, size, 0, size}).value());
        ASSERT_TRUE(view) << size;
        // Dividing by the size makes the tolerance relative; an absolute one would mean nothing at
        // 1e-6 and be out of reach at 1e10.
        EXPECT_TRUE(Near(view->Corner(7) / float4(size, size, size, 1), Point(1, 1, -1))) << size;
    }
}

TEST(Frustum, NeedsAView) {
    ReportedMessages reports;
    // A window without width is refused quietly, whereas a matrix that can't be inverted is
    // reported together with its rows.
    EXPECT_FALSE(MakeFrustum(QelSSEMatrix::Identity(), {.x0 = 0.5f, .x1 = 0.5f}));
    EXPECT_EQ(reports.Count(), 0);
    EXPECT_FALSE(MakeFrustum(Scaling({1, 1, 0})));
    EXPECT_EQ(reports.Count("ERROR: MakeFrustum() MVP matrix is not invertable!"), 1);
    EXPECT_EQ(reports.Count("0.000000 1.000000 0.000000 0.000000\n"), 1);
}

TEST(Frustum, ClipsBoxes) {
    const QelFrustum cube = Cube();
    const QelSSEBoundingBox clipped =
        cube.ClipBox(QelSSEBoundingBox(Point(0, -5, -0.5f), Point(5, 5, 0.5f)));
    EXPECT_TRUE(Near(clipped.min, Point(0, -1, -0.5f)));
    EXPECT_TRUE(Near(clipped.max, Point(1, 1, 0.5f)));

    // Lies wholly before z = -1, so clipping leaves an invalid box.
    const QelSSEBoundingBox before(Point(0, 0, -9), Point(1, 1, -8)); // the near side
    EXPECT_FALSE(cube.ClipBox(before).IsValid());
}

TEST(Frustum, IsCutIntoTriangles) {
    const QelFrustum cube = Cube();
    const auto square = cube.SliceWithPlane({0, 0, 1, -0.25f});
    ASSERT_TRUE(square);
    // A square of 2 by 2, made of two triangles with three points each.
    EXPECT_EQ(square->triangles.size(), 6u);
    EXPECT_NEAR(Area(square->triangles), 4, 1e-5f);
    EXPECT_TRUE(Near(square->centre, Point(0, 0, 0.25f)));

    // A hexagon, a section through two corners that meets some edges at their ends, and a miss.
    const struct {
        float4 plane;
        float area;
    } cases[] = {{PlaneAt(Point(0, 0, 0), Direction(1, 1, 1)), 3 * std::sqrt(3.0f)},
                 {PlaneAt(Point(0, 0, 0), Direction(1, 0, 1)), 4 * std::sqrt(2.0f)},
                 {{0, 0, 1, -5}, 0}};
    for (const auto& [plane, area] : cases) {
        const auto section = cube.SliceWithPlane(plane);
        // A miss is still a result, just one without triangles.
        ASSERT_TRUE(section);
        EXPECT_NEAR(Area(section->triangles), area, 1e-5f);
    }
}

// Rounding puts the corners on either side of such a plane.
TEST(Frustum, IsCutByAPlaneThroughTwoEdges) {
    const QelBoundingBox9 boxes[] = {{0.2f, 2.6f, 0, -1.9f, -0.8f, 0, 0, 1, 0.5f},
                                     {-0.4f, 0.9f, 0, -1.1f, -0.3f, 0, 0, 1, 0.5f},
                                     {0.4f, 1.6f, 0, 0.2f, 2.9f, 0, 0, 1, 0.5f}};
    for (const QelBoundingBox9& box : boxes) {
        // The normal (depth, -width) is perpendicular to the diagonal (width, depth), so the plane
        // holds two opposite upright edges. The boxes are 1 high, which makes the area equal to
        // the diagonal: about 2.64 for the first one, 2.4 by 1.1.
        const float width = box.xMax - box.xMin, depth = box.yMax - box.yMin;
        const float4 middle = Point((box.xMin + box.xMax) / 2, (box.yMin + box.yMax) / 2, 0);
        const auto section =
            QelFrustum::FromBox(box)->SliceWithPlane(PlaneAt(middle, Direction(depth, -width, 0)));
        ASSERT_TRUE(section);
        EXPECT_NEAR(Area(section->triangles), std::hypot(width, depth), 1e-5f);
    }
}

TEST(Frustum, CutsABoxLargerThanTheOneGiven) {
    const auto section = QelSliceBoxWithPlane({0, 4, 2, 0, 4, 2, 0, 4, 2}, {0, 0, 1, -2});
    ASSERT_TRUE(section);
    QelSSEBoundingBox box;
    for (const float4& point : section->triangles)
        box.ExtendByPoint(point);
    // The box from 0 to 4 is cut as if it reached from -2 to 7, which is 2 further at one end and
    // 3 at the other.
    EXPECT_TRUE(Near(box.min, Point(-2, -2, 2)));
    EXPECT_TRUE(Near(box.max, Point(7, 7, 2)));
}

TEST(Frustum, TellsWhereARayLeaves) {
    const QelFrustum cube = Cube();
    const auto hit = cube.IntersectRay(Point(0, 0, 0), Direction(1, 0, 0));
    ASSERT_TRUE(hit);
    EXPECT_EQ(hit->side, QelFrustum::kRight);
    EXPECT_TRUE(Near(hit->point, Point(1, 0, 0)));
    // From the centre this ray reaches z = -1 after 1/3 of its direction, y = 1 after 1/2 and x =
    // 1 after 1, so the near side comes first.
    EXPECT_EQ(cube.IntersectRay(Point(0, 0, 0), Direction(1, 2, -3))->side, QelFrustum::kNear);

    ReportedMessages reports;
    EXPECT_FALSE(cube.IntersectRay(Point(0, 0, 0), Direction(0, 0, 0)));
    EXPECT_EQ(reports.Count("The ray misses all sides of the frustum"), 1);
}

TEST(Frustum, IsSkewedTowardsTheConvergence) {
    // A width of 4 puts the edges at -2 and 2; both are moved by 0.5 * 2 / 10 = 0.1.
    const auto [left, right] = QelComputeFrustumSkew(0.5f, 10, 2, 4);
    EXPECT_NEAR(left, -2.1f, 1e-6f);
    EXPECT_NEAR(right, 1.9f, 1e-6f);
    ReportedMessages reports;
    QelComputeFrustumSkew(0.5f, 0, 2, 4);
    // A distance of 0 makes both edges infinite, and each is reported.
    EXPECT_EQ(reports.Count("edge of the view isn't finite"), 2);
}

TEST(Plane, PassesItsPoints) {
    // Three points on one line don't determine a plane.
    EXPECT_FALSE(PlaneThrough(Point(0, 0, 0), Point(1, 1, 1), Point(2, 2, 2)));
    const auto plane = PlaneThrough(Point(0, 0, 3), Point(2, 0, 3), Point(0, 2, 3));
    ASSERT_TRUE(plane);
    EXPECT_TRUE(Near(*plane, float4(0, 0, 1, -3)));
    // The direction is brought to unit length, so its 5 leaves no trace in the plane.
    EXPECT_TRUE(Near(PlaneAt(Point(7, 7, 3), Direction(0, 0, 5)), *plane));
    EXPECT_NEAR(DistanceFrom(*plane, PointOn(*plane).value()), 0, 1e-6f);
    EXPECT_FALSE(PointOn({0, 0, 0, 5}));

    EXPECT_EQ(DominantAxis(Direction(1, 1, 1)), 0);
    // Sizes are compared without their signs, and on a tie the earlier axis wins.
    EXPECT_EQ(DominantAxis(Direction(0, -2, 2)), 1);
    EXPECT_EQ(DominantAxis(Direction(0, 1, -2)), 2);
}

TEST(Plane, IsMetByRaysAndSegments) {
    const float4 plane = {0, 0, 1, -1};
    // The result is in lengths of the direction and may be negative: from z = 2, with 0.5 per
    // step, the plane at z = 1 lies two steps back.
    EXPECT_EQ(IntersectRayWithPlane(Point(3, 0, 2), Direction(0, 0, 0.5f), plane), -2);
    EXPECT_FALSE(IntersectRayWithPlane(Point(3, 0, 2), Direction(1, 0, 0), plane));
    EXPECT_TRUE(IntersectSegmentWithPlane(Point(0, 0, 0), Point(5, 0, 1), plane)) << "its end";
    EXPECT_FALSE(IntersectSegmentWithPlane(Point(0, 0, 0), Point(5, 0, 0.9f), plane));

    const float4 a[2] = {Point(0, 0, 0), Point(2, 2, 0)}, b[2] = {Point(2, 0, 0), Point(0, 2, 0)};
    const float4 meeting[2] = {Point(2, 2, 0), Point(5, 2, 0)};
    const float4 parallel[2] = {Point(1, 0, 0), Point(3, 2, 0)};
    const QelCrossing crossing = IntersectSegments2D(a, b).value();
    EXPECT_TRUE(Near(crossing.point, Point(1, 1, 0)));
    // The vectors run from the crossing to the ends of b: (2, 0) - (1, 1) = (1, -1).
    EXPECT_TRUE(Near(crossing.toEndsOfB[0], Direction(1, -1, 0)));
    EXPECT_TRUE(Near(crossing.toEndsOfB[1], Direction(-1, 1, 0)));
    // Segments that touch just at an end count as crossing; parallel ones don't.
    EXPECT_TRUE(Near(IntersectSegments2D(a, meeting)->point, Point(2, 2, 0)));
    EXPECT_FALSE(IntersectSegments2D(a, parallel));
}
