#include "math/shapes/QelFrustum.h"

#include "ReportedMessages.h"
#include "SSEChecks.h"
#include "math/shapes/QelPlaneIntersection.h"

namespace {

QelFrustum Cube() { // from -1 to 1
    QelFrustum cube;
    EXPECT_TRUE(MakeFrustum(&cube, QelSSEMatrix::Identity()));
    return cube;
}

// The area of triangles that lie in a plane of constant z.
float Area(const float4* triangles, int count) {
    float area = 0;
    for (int i = 0; i < 3 * count; i += 3)
        area += std::fabs(
            Cross(triangles[i + 1] - triangles[i], triangles[i + 2] - triangles[i]).z / 2);
    return area;
}

} // namespace

TEST(Frustum, HasItsPlanesFacingInside) {
    const QelFrustum cube = Cube();
    EXPECT_TRUE(Near(cube.GetCorner(0, 0, 0), Point(-1, -1, -1)));
    EXPECT_TRUE(Near(cube.GetCorner(1, 0, 1), Point(1, -1, 1)));
    const float4 planes[6] = {{0, 0, 1, 1}, {0, 0, -1, 1}, {0, -1, 0, 1},
                              {0, 1, 0, 1}, {1, 0, 0, 1},  {-1, 0, 0, 1}};
    for (int side = 0; side < QelFrustum::kSideCount; ++side)
        EXPECT_TRUE(Near(*cube.planes[side], planes[side]));

    ReportedMessages reports;
    EXPECT_TRUE(Near(cube.GetCorner(2, 0, 0), float4(0.0f), 0));
    EXPECT_EQ(reports.Count("Bad Frustum Point Index!\n"), 1);
}

TEST(Frustum, UnprojectsAPerspectiveViewAndItsWindows) {
    QelSSEMatrix projection;
    ASSERT_TRUE(QelSSEMatrixProjection(&projection, -1, 1, -1, 1, 1, 10, false));
    QelFrustum view;
    ASSERT_TRUE(MakeFrustum(&view, projection));
    EXPECT_TRUE(Near(view.GetCorner(1, 1, 0), Point(1, 1, -1)));
    EXPECT_TRUE(Near(view.GetCorner(1, 1, 1), Point(10, 10, -10), 1e-3f));

    const float rightHalf[4] = {0.5f, 0, 1, 1};
    ASSERT_TRUE(MakeFrustum(&view, projection, rightHalf));
    EXPECT_TRUE(Near(view.GetCorner(0, 0, 0), Point(0, -1, -1)));
}

TEST(Frustum, StaysAsItIsWhenThereIsNoView) {
    ReportedMessages reports;
    QelFrustum frustum = Cube();
    const float narrow[4] = {0.5f, 0, 0.5f, 1};
    EXPECT_FALSE(MakeFrustum(&frustum, QelSSEMatrix::Identity(), narrow));
    EXPECT_FALSE(MakeFrustum(&frustum, QelSSEMatrix::Scaling(1, 1, 0)));
    EXPECT_EQ(reports.Count("ERROR: MakeFrustum() MVP matrix is not invertable!"), 1);
    EXPECT_EQ(reports.Count("0.000000 1.000000 0.000000 0.000000\n"), 1);
    EXPECT_TRUE(Near(frustum.corners[7], Point(1, 1, 1)));

    QelVector3 flat[8] = {};
    EXPECT_FALSE(frustum.SetFromCorners3(flat));
    EXPECT_EQ(frustum.planes[0], nullptr);
}

TEST(Frustum, OwnsThePlanesOfItsCopies) {
    QelFrustum copy;
    {
        const QelFrustum original = Cube();
        const QelFrustum constructed(original);
        EXPECT_NE(constructed.planes[1], original.planes[1]);
        copy = original;
    }
    EXPECT_TRUE(Near(*copy.planes[QelFrustum::kFar], float4(0, 0, -1, 1)));
    copy = QelFrustum();
    EXPECT_EQ(copy.planes[QelFrustum::kFar], nullptr);
}

TEST(Frustum, ClipsBoxes) {
    const QelFrustum cube = Cube();
    QelSSEBoundingBox box, clipped;
    box.SetFromBBox9({0, 5, 0, -5, 5, 0, -0.5f, 0.5f, 0});
    cube.ClipBox(&clipped, box);
    EXPECT_TRUE(Near(clipped.min, Point(0, -1, -0.5f)));
    EXPECT_TRUE(Near(clipped.max, Point(1, 1, 0.5f)));

    box.SetFromBBox9({0, 1, 0, 0, 1, 0, -9, -8, 0}); // in front of the near side
    cube.ClipBox(&clipped, box);
    EXPECT_FALSE(clipped.IsValid());

    QelFrustum().ClipBox(&clipped, box);
    EXPECT_TRUE(Near(clipped.min, box.min, 0)) << "no planes, no clipping";
}

TEST(Frustum, IsCutIntoTriangles) {
    const QelFrustum cube = Cube();
    const float4 up = Direction(0, 0, 1);
    float4 triangles[30], centroid(0.0f);
    int count = -1;
    ASSERT_TRUE(cube.SliceWithPlane(Point(0, 0, 0.25f), up, triangles, &count, 30, &centroid));
    EXPECT_EQ(count, 2);
    EXPECT_NEAR(Area(triangles, count), 4, 1e-5f);
    EXPECT_TRUE(Near(centroid, Point(0, 0, 0.25f)));

    // A hexagon, and a section through two corners that meets some edges at their ends.
    ASSERT_TRUE(cube.SliceWithPlane(Point(0, 0, 0), Direction(1, 1, 1), triangles, &count, 30));
    EXPECT_EQ(count, 4);
    EXPECT_NEAR(Area(triangles, count), 3, 1e-5f);
    ASSERT_TRUE(cube.SliceWithPlane(Point(0, 0, 0), Direction(1, 0, 1), triangles, &count, 30));
    EXPECT_NEAR(Area(triangles, count), 4, 1e-5f);

    EXPECT_TRUE(cube.SliceWithPlane(Point(0, 0, 5), up, triangles, &count, 30));
    EXPECT_EQ(count, 0);
    EXPECT_FALSE(cube.SliceWithPlane(Point(0, 0, 0), Direction(1, 1, 1), triangles, &count, 6));
    EXPECT_FALSE(cube.SliceWithPlane(Point(0, 0, 0), up, triangles, &count, 5));
}

TEST(Frustum, TellsWhereARayLeaves) {
    const QelFrustum cube = Cube();
    float4 hit;
    EXPECT_EQ(cube.IntersectRay(&hit, Point(0, 0, 0), Direction(1, 0, 0)), QelFrustum::kRight);
    EXPECT_TRUE(Near(hit, Point(1, 0, 0)));
    EXPECT_EQ(cube.IntersectRay(&hit, Point(0, 0, 0), Direction(1, 2, -3)), QelFrustum::kNear);

    ReportedMessages reports;
    EXPECT_EQ(cube.IntersectRay(&hit, Point(0, 0, 0), Direction(0, 0, 0)), -1);
    EXPECT_EQ(reports.Count("Frustum ray did not hit any planes? Weirdness. -Vosk"), 1);
    EXPECT_EQ(QelFrustum().IntersectRay(&hit, Point(0, 0, 0), Direction(1, 0, 0)), -1);
    EXPECT_EQ(reports.Count(), 1);
}

TEST(Frustum, ProjectsAlongTheLargestAxis) {
    EXPECT_EQ(QelDominantAxisCode(Direction(1, 1, 1)), -1);
    EXPECT_EQ(QelDominantAxisCode(Direction(0, -2, 2)), 0);
    EXPECT_EQ(QelDominantAxisCode(Direction(0, 1, -2)), 1);
}

TEST(Frustum, IsSkewedTowardsTheConvergence) {
    float x0, x1;
    QelComputeFrustumSkew(0.5f, 10, 2, 4, &x0, &x1);
    EXPECT_NEAR(x0, -2.1f, 1e-6f);
    EXPECT_NEAR(x1, 1.9f, 1e-6f);
    ReportedMessages reports;
    QelComputeFrustumSkew(0.5f, 0, 2, 4, &x0, &x1);
    EXPECT_EQ(reports.Count("Bad Frustum Skew X0 Boundary!"), 1);
    EXPECT_EQ(reports.Count("Bad Frustum Skew X1 Boundary!"), 1);
}

TEST(PlaneIntersection, CountsTheEndsOfSegmentsAndNotWhatLiesBehindARay) {
    const float4 at = Point(0, 0, 1), up = Direction(0, 0, 2);
    float4 hit;
    float t;
    EXPECT_FALSE(QelIntersectRayWithPlane(at, up, Point(0, 0, 2), Direction(0, 0, 1), &hit, false));
    EXPECT_TRUE(
        QelIntersectRayWithPlane(at, up, Point(3, 0, 2), Direction(0, 0, 0.5f), &hit, true, &t));
    EXPECT_TRUE(Near(hit, Point(3, 0, 1)));
    EXPECT_EQ(t, -2);
    EXPECT_TRUE(QelIntersectSegmentWithPlane(at, up, Point(0, 0, 0), Point(5, 0, 1), &hit));
    EXPECT_FALSE(QelIntersectSegmentWithPlane(at, up, Point(0, 0, 0), Point(5, 0, 0.9f), &hit));
    EXPECT_FALSE(QelIntersectSegmentWithPlane(at, up, Point(0, 0, 1), Point(5, 0, 1), &hit));

    const float4 a[2] = {Point(0, 0, 0), Point(2, 2, 0)}, b[2] = {Point(2, 0, 0), Point(0, 2, 0)};
    const float4 meeting[2] = {Point(2, 2, 0), Point(5, 2, 0)};
    const float4 parallel[2] = {Point(1, 0, 0), Point(3, 2, 0)};
    float4 ends[2];
    EXPECT_TRUE(QelIntersectSegments2D(&hit, a, b, ends));
    EXPECT_TRUE(Near(hit, Point(1, 1, 0)));
    EXPECT_TRUE(Near(ends[1], Direction(-1, 1, 0)));
    EXPECT_TRUE(QelIntersectSegments2D(&hit, a, meeting));
    EXPECT_TRUE(Near(hit, Point(2, 2, 0)));
    EXPECT_FALSE(QelIntersectSegments2D(&hit, a, parallel));
}
