#include "math/QelVector.h"

#include <gtest/gtest.h>

#include "MatrixChecks.h"
#include "math/matrix/QelDoubleMatrix.h"

TEST(Vector, NormalisationsDifferAtTheEdges) {
    struct Case {
        QelVector3 v, fast, safe, exact;
        float tolerance;
    };
    const Case cases[] = {
        {{0, 0, 0}, {0, 0, 0}, {0, 0, 1}, {0, 0, 0}, 0},
        {{1, 0, 0}, {1, 0, 0}, {1, 0, 0}, {1, 0, 0}, 0},
        {{3, 4, 0}, {0.6f, 0.8f, 0}, {0.6f, 0.8f, 0}, {0.6f, 0.8f, 0}, 1e-6f},
    };
    for (const Case& c : cases) {
        QelVector3 fast = c.v, safe = c.v, exact = c.v;
        QelVectorNormalize(&fast);
        QelVectorNormalizeSafe(&safe);
        QelVectorNormalizeExact(&exact);
        EXPECT_TRUE(Near(fast, c.fast, 0.0018f));
        EXPECT_TRUE(Near(safe, c.safe, c.tolerance));
        EXPECT_TRUE(Near(exact, c.exact, c.tolerance));
    }
}

// Pictures were made with this error, so it may neither grow nor go away.
TEST(Vector, FastInverseSqrtKeepsItsError) {
    double largest = 0;
    for (float q = 1e-6f; q < 1e6f; q *= 1.01f) {
        largest = std::max(largest, std::fabs(QelFastInverseSqrt(q) * std::sqrt(double{q}) - 1));
    }
    EXPECT_GT(largest, 0.0017);
    EXPECT_LT(largest, 0.0018);
}

TEST(Vector, PerpendicularBasis) {
    QelVector3 b1, b2;
    QelVectorPerpendicularBasis({0, 0, 1}, &b1, &b2);
    EXPECT_TRUE(Near(b1, {-0.7071f, -0.7071f, 0}, 0.002f));
    EXPECT_TRUE(Near(b2, {-0.7071f, 0.7071f, 0}, 0.002f));
    QelVectorPerpendicularBasis({0, 0, 0}, &b1, &b2);
    EXPECT_TRUE(Near(b1, {1, 0, 0}, 0));
    EXPECT_TRUE(Near(b2, {0, 1, 0}, 0));

    Samples samples;
    for (int i = 0; i < 100; ++i) {
        const QelVector3 d = samples.Vector(-3, 3);
        QelVectorPerpendicularBasis(d, &b1, &b2);
        EXPECT_NEAR(QelVectorDot(b1, d), 0, 1e-5);
        EXPECT_NEAR(QelVectorDot(b2, d), 0, 1e-5);
        EXPECT_NEAR(QelVectorDot(b1, b2), 0, 1e-5);
        EXPECT_NEAR(QelVectorLength(b1), 1, 0.002);
        EXPECT_NEAR(QelVectorLength(b2), 1, 0.002);
    }
}

TEST(Vector, TangentsFollowTheTextureCoordinates) {
    // Position = origin + u * (2, 1, 0) + v * (0, 0, 3).
    const float u[3] = {0, 1, 0.25f}, v[3] = {0, 0.5f, 1};
    float x[3], y[3], z[3];
    for (int i = 0; i < 3; ++i)
        x[i] = 5 + 2 * u[i], y[i] = u[i], z[i] = 3 * v[i];
    QelVector3 tangent, bitangent;
    EXPECT_TRUE(QelComputeTriangleTangents(x, y, z, u, v, &tangent, &bitangent));
    EXPECT_TRUE(Near(tangent, {2, 1, 0}));
    EXPECT_TRUE(Near(bitangent, {0, 0, 3}));

    const float same[3] = {0.5f, 0.5f, 0.5f};
    EXPECT_TRUE(QelComputeTriangleTangents(x, y, z, same, same, &tangent, &bitangent));
    EXPECT_TRUE(Near(tangent, {1, 0, 0}, 0));
    EXPECT_TRUE(Near(bitangent, {0, 1, 0}, 0));
}

TEST(Vector, PlaneThroughThreePoints) {
    float4 plane(9);
    ASSERT_TRUE(QelPlaneFromThreePoints({0, 0, 2}, {1, 0, 2}, {0, 1, 2}, &plane));
    EXPECT_TRUE(plane.x == 0 && plane.y == 0 && plane.z == 1 && plane.w == -2);

    EXPECT_FALSE(QelPlaneFromThreePoints({0, 0, 0}, {1, 1, 1}, {3, 3, 3}, &plane));
    EXPECT_EQ(plane.z, 1);
    const double line[9] = {0, 0, 0, 1, 1, 1, 3, 3, 3};
    double wide[4] = {9, 9, 9, 9};
    EXPECT_FALSE(QelPlaneFromThreePointsDouble(line, wide));
    for (double value : wide)
        EXPECT_EQ(value, 0);
}

TEST(Float4, MasksTheLanesWithinALimit) {
    const float4 limit(2.0f), values(1, 2, 3, NAN);
    EXPECT_EQ(_mm_movemask_ps(AtMost(limit, values)), 0b0011);
    float4 mask;
    LessThan(&mask, limit, values);
    EXPECT_EQ(_mm_movemask_ps(mask), 0b0001);
}

TEST(DoubleMatrix, InvertsWhatSinglePrecisionCannot) {
    // A far clip plane of 1e9 next to a near plane of 1e-4.
    double m[16] = {2, 0, 0, 0, 0, 3, 0, 0, 0.5, 0.25, -1 - 2e-13, -1, 1, 2, -2e-4, 0};
    double inverse[16];
    ASSERT_TRUE(QelMatrixDoubleInvert(m, inverse, 1e-64));
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            double sum = 0;
            for (int k = 0; k < 4; ++k) {
                sum += QelMatrixElement(m, row, k) * QelMatrixElement(inverse, k, column);
            }
            EXPECT_NEAR(sum, row == column, 1e-9);
        }
    }

    double untouched[16] = {7};
    EXPECT_FALSE(QelMatrixDoubleInvert(m, untouched, 1));
    for (int i = 0; i < 4; ++i)
        m[i] = 0;
    EXPECT_FALSE(QelMatrixDoubleInvert(m, untouched, 0));
    EXPECT_EQ(untouched[0], 7);
}
