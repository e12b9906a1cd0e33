#include <gtest/gtest.h>

#include "grids/GridAlgebra.h"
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
    EXPECT_EQ(frame.FinestCellSize(), 0.25f / 64);
    frame.SetBorder({2, 2, 2}); // lies outside the box
    ExpectPoint(frame.GetToWorld() * float4(0, 0, 0, 1), -0.5f, -0.5f, -0.5f);
    ExpectPoint(frame.GetToWorld() * float4(4, 4, 4, 1), 0.5f, 0.5f, 0.5f);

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
    EXPECT_EQ(frame.VectorToGrid({1, 2}).x, 0.5f);

    frame.SetFrame({2, 2}, {0, 0}, 3, 1, 1, 2);
    EXPECT_EQ(frame.PointToGrid({0, -1}).x, 1) << "the cell ends in the middle at scale 2";
    EXPECT_EQ(frame.PointToGrid({0, -1}).y, 0);

    frame.SetFrame({0, 2}, {0, 0}, 3, 1, 1, 1);
    EXPECT_EQ(frame.PointToGrid({0, -1}).x, 1) << "without an area the old way back stays";
}

TEST(Matrix3x3, TheInverseUndoesIt) {
    const QelMatrix3x3 m = {{2, 1, 0.5f, -1, 3, 0.25f, 4, 5, 1}};
    QelMatrix3x3 inverse;
    ASSERT_TRUE(QelMatrix3x3Invert(m, &inverse));
    const QelVector3 v = inverse * (m * QelVector3{3, -7, 2});
    EXPECT_NEAR(v.x, 3, 1e-4f);
    EXPECT_NEAR(v.y, -7, 1e-4f);
    EXPECT_NEAR(v.z, 2, 1e-4f);

    const QelMatrix3x3 flat = {{5e-7f, 0, 0, 0, 1, 0, 0, 0, 1}};
    EXPECT_FALSE(QelMatrix3x3Invert(flat, &inverse));
    EXPECT_NEAR((inverse * (m * QelVector3{3, -7, 2})).x, 3, 1e-4f) << "unchanged";
}

TEST(Matrix3x3, SetsItsElementsAndMovesManyVectors) {
    QelMatrix3x3 m;
    QelMatrix3x3Scalar(&m, 2);
    QelMatrix3x3SetColumn(&m, 2, {5, 6, 1});
    QelVector3 points[] = {{1, 1, 1}, {0, -1, 1}};
    QelMatrix3x3TransformVectors(m, points, points, 2);
    EXPECT_EQ(points[0].x, 7);
    EXPECT_EQ(points[1].y, 4);
    QelMatrix3x3Fill(&m, 3);
    EXPECT_EQ(m[1] + m[8], 6);
}

TEST(GridAlgebra, CoversAllComponentsOfEachVector) {
    const QelVector2 v2 = {3, 4};
    const QelVector3 v3 = {3, 4, 12};
    const QelDoubleVector3 v3d = {3, 4, 12};
    EXPECT_EQ(LengthSquared(v2), 25);
    EXPECT_EQ(LengthSquared(v3), 169);
    EXPECT_EQ(LengthSquared(v3d), 169);

    QelDoubleVector3 out = {1, 2, 1e-12};
    Add(&out, *Scale(&out, 2, out), v3d);
    EXPECT_EQ(out.z, 12 + 2e-12) << "in double precision, and in place";
    QelVector2 half;
    EXPECT_EQ(Divide(&half, v2, 2)->y, 2);
    EXPECT_EQ(Set(&half, 7, 8)->x, 7);
}

} // namespace
