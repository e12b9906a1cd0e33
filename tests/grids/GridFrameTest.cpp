/*
 * Checks the mappings between world and grid coordinates with numbers that can be worked out by
 * hand, and the small matrix functions beside them. The frames are set up again within a test, so
 * later checks also show what a new setup replaces and what it keeps.
 */
#include <gtest/gtest.h>

#include "grids/QelGridFrame2D.h"
#include "grids/QelGridFrame3D.h"

namespace {

using namespace GRZ;

void ExpectPoint(const float4& point, float x, float y, float z) {
    EXPECT_NEAR(point.x, x, 1e-6f);
    EXPECT_NEAR(point.y, y, 1e-6f);
    EXPECT_NEAR(point.z, z, 1e-6f);
}

TEST(GridFrame3D, FillsItsBoxWithTheInteriorCells) {
    QelGridFrame3D frame;
    // The default box has sides of 1 and four cells along each, and six levels halve 0.25 to 0.25
    // / 64.
    EXPECT_EQ(frame.FinestCellSize(), 0.25f / 64);
    frame.SetBorder({2, 2, 2}); // lies outside the box
    ExpectPoint(frame.GetToWorld() * float4(0, 0, 0, 1), -0.5f, -0.5f, -0.5f);
    ExpectPoint(frame.GetToWorld() * float4(4, 4, 4, 1), 0.5f, 0.5f, 0.5f);

    // The cells measure 0.5 x 0.5 x 1 here. The finest size follows the longest side: 1 halved
    // three times is 1/8. The box starts at (4, 5.5, 6.5), so one cell further along each axis is
    // (4.5, 6, 7.5).
    EXPECT_TRUE(frame.SetFrame({2, 1, 1}, {5, 6, 7}, 3, {4, 2, 1}));
    EXPECT_EQ(frame.FinestCellSize(), 1.0f / 8);
    ExpectPoint(frame.GetToWorld() * float4(1, 1, 1, 1), 4.5f, 6, 7.5f);
    ExpectPoint(frame.GetToGrid() * float4(4.5f, 6, 7.5f, 1), 1, 1, 1);
}

TEST(GridFrame2D, MapsThePlaneToCells) {
    QelGridFrame2D frame;
    frame.SetFrame({2, 2}, {0, 0}, 3, 1, 1, 1);
    EXPECT_EQ(frame.PointToGrid({0, 0}).x, 0.5f);
    EXPECT_EQ(frame.PointToGrid({-1, 1}).y, 1);
    // A vector is scaled but not shifted: 1 / 2 = 0.5, where the point with x = 1 would give 1.
    EXPECT_EQ(frame.VectorToGrid({1, 2}).x, 0.5f);

    frame.SetFrame({2, 2}, {0, 0}, 3, 1, 1, 2);
    EXPECT_EQ(frame.PointToGrid({0, -1}).x, 1) << "the cell ends in the middle at scale 2";
    EXPECT_EQ(frame.PointToGrid({0, -1}).y, 0);

    // A width of 0 can't be inverted. The 1 still comes from scale 2; scale 1 gave 0.5 for the
    // same x.
    frame.SetFrame({0, 2}, {0, 0}, 3, 1, 1, 1);
    EXPECT_EQ(frame.PointToGrid({0, -1}).x, 1) << "without an area the old way back stays";
}

TEST(Matrix3x3, TheInverseUndoesIt) {
    // The determinant is -3, well away from 0, so the way there and back loses little precision.
    const QelMatrix3x3 m = {{2, 1, 0.5f, -1, 3, 0.25f, 4, 5, 1}};
    const std::optional<QelMatrix3x3> inverse = Inverse(m);
    ASSERT_TRUE(inverse);
    const QelVector3 v = *inverse * (m * QelVector3{3, -7, 2});
    EXPECT_NEAR(v.x, 3, 1e-4f);
    EXPECT_NEAR(v.y, -7, 1e-4f);
    EXPECT_NEAR(v.z, 2, 1e-4f);

    QelMatrix3x3 built = QelMatrix3x3::Scaling(2);
    built.SetColumn(2, {5, 6, 1});
    QelVector3 points[] = {{1, 1, 1}, {0, -1, 1}};
    // Input and output are the same array, so each point must be read in full before it is
    // written. The first x becomes 2 * 1 + 5 = 7, the second y 2 * -1 + 6 = 4.
    Transform(built, points, points);
    EXPECT_EQ(points[0].x, 7);
    EXPECT_EQ(points[1].y, 4);
    EXPECT_EQ(Determinant(QelMatrix3x3::Filled(3)), 0);

    // The determinant is 5e-7: not zero, but too small for Inverse, which then returns no matrix.
    EXPECT_FALSE(Inverse(QelMatrix3x3{{5e-7f, 0, 0, 0, 1, 0, 0, 0, 1}}));
}

} // namespace
