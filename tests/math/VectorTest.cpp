#include "math/QelVector.h"

#include "MatrixChecks.h"
#include "math/QelScalar.h"
#include "math/shapes/QelPlane.h"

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
        EXPECT_TRUE(Near(FastNormalized(c.v), c.fast, 0.0018f));
        EXPECT_TRUE(Near(Normalized(c.v, {0, 0, 1}), c.safe, c.tolerance));
        EXPECT_TRUE(Near(Normalized(c.v), c.exact, c.tolerance));
    }
    EXPECT_EQ(LengthRatio({3, 4, 0}, 10), 2);
    EXPECT_FALSE(LengthRatio({0, 0, 0}, 10));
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
    const auto [b1, b2] = PerpendicularBasis(QelVector3{0, 0, 1});
    EXPECT_TRUE(Near(b1, {-0.7071f, -0.7071f, 0}, 0.002f));
    EXPECT_TRUE(Near(b2, {-0.7071f, 0.7071f, 0}, 0.002f));
    EXPECT_TRUE(Near(PerpendicularBasis(QelVector3{0, 0, 0}).second, {0, 1, 0}, 0));
    EXPECT_TRUE(Near(PerpendicularBasis(Direction(0, 0, 0)).second, Direction(0, 1, 0), 0));

    Samples samples;
    for (int i = 0; i < 100; ++i) {
        const QelVector3 d = samples.Vector(-3, 3);
        const auto [x, y] = PerpendicularBasis(d);
        EXPECT_NEAR(Dot(x, d), 0, 1e-5);
        EXPECT_TRUE(Near(Normalized(Cross(x, d)), y, 0.002f));
        const auto [u, v] = PerpendicularBasis(ToDirection(i % 2 ? d : 1e-6f * d));
        EXPECT_TRUE(Near(ToVector3(u), x, 0.002f));
        EXPECT_TRUE(Near(ToVector3(v), y, 0.002f));
        EXPECT_NEAR(Length(u) * Length(v), 1, 1e-5);
    }
}

TEST(Vector, TangentsFollowTheTextureCoordinates) {
    // Position = origin + u * (2, 1, 0) + v * (0, 0, 3).
    const QelVector2 uv[3] = {{0, 0}, {1, 0.5f}, {0.25f, 1}};
    QelVector3 corners[3];
    for (int i = 0; i < 3; ++i)
        corners[i] = {5 + 2 * uv[i].x, uv[i].x, 3 * uv[i].y};
    const QelTangents tangents = TriangleTangents(corners, uv);
    EXPECT_TRUE(Near(tangents.tangent, {2, 1, 0}));
    EXPECT_TRUE(Near(tangents.bitangent, {0, 0, 3}));

    const QelVector2 same[3] = {};
    EXPECT_TRUE(Near(TriangleTangents(corners, same).tangent, {1, 0, 0}, 0));
    EXPECT_TRUE(Near(TriangleTangents(corners, same).bitangent, {0, 1, 0}, 0));
}

TEST(Float4, MasksTheLanesWithinALimit) {
    const float4 limit(2.0f), values(1, 2, 3, NAN);
    EXPECT_EQ(_mm_movemask_ps(AtMost(limit, values)), 0b0011);
    EXPECT_EQ(_mm_movemask_ps(LessThan(limit, values)), 0b0001);
}

TEST(Vector, ComparesWithinATolerance) {
    const float six[] = {1, 2, 3, 4, 5, 6}, moved[] = {4.00005f, 5, 6}, nan[] = {NAN, 5, 6};
    const std::span<const float> last = std::span(six).subspan(3);
    EXPECT_TRUE(NearlyEqual(six, six, 1e-12));
    EXPECT_TRUE(NearlyEqual(last, moved, 0.0001));
    EXPECT_FALSE(NearlyEqual(last, moved, 1e-12));
    EXPECT_FALSE(NearlyEqual(last, nan, 1));
    EXPECT_FALSE(NearlyEqual(six, last, 100)) << "of another length";
}

TEST(VectorDouble, PlanesKeepWhatSinglePrecisionLoses) {
    const double far = 1e7, step = 1e-3; // floats are a whole unit apart there
    const QelDouble3 a(far, 0, 0), b(far, 1, 0), c(far + step, 0, 1);
    const QelDouble4 plane = PlaneThrough(a, b, c).value();
    EXPECT_NEAR(plane.z / plane.x, -step, 1e-9);
    EXPECT_NEAR(plane.x * far + plane.w, 0, 1e-6);
    EXPECT_FALSE(PlaneThrough(a, b, a + 2 * (b - a)));
}
