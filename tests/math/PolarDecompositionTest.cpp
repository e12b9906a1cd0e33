#include "math/matrix/QelPolarDecomposition.h"

#include "MatrixChecks.h"

namespace {

// ToMatrix turns by the conjugate, which the transpose mends.
QelSSEMatrix Rotation(const QelHQuat& q) {
    return Transposed(ToMatrix(QelQuat{q.w, q.x, q.y, q.z}));
}

QelSSEMatrix Composed(const QelAffineParts& parts) {
    const QelSSEMatrix u = Rotation(parts.u);
    return Translation({parts.t.x, parts.t.y, parts.t.z}) * Scaling({parts.f, parts.f, parts.f}) *
           Rotation(parts.q) * u * Scaling({parts.k.x, parts.k.y, parts.k.z}) * Transposed(u);
}

QelAffineParts Decomposed(const QelSSEMatrix& m) { return DecomposeAffine(Transposed(m)); }

} // namespace

TEST(PolarDecomposition, PartsMakeTheMatrixAgain) {
    const QelSSEMatrix turn = RotationXYZ({0.4f, -1.1f, 2});
    const QelSSEMatrix shear = RotationXYZ({1, 0.2f, -0.6f});
    // Stretch factors with all their ways of being equal or mirrored.
    for (const QelVector3& k : {QelVector3{1, 2, 3},
                                {3, 1, 2},
                                {2, 2, 2},
                                {1, 1, 4},
                                {1, 4, 1},
                                {4, 1, 1},
                                {-1, 2, 3},
                                {-2, -2, -2},
                                {0.01f, 50, 3}}) {
        const QelSSEMatrix m =
            Translation({1, -2, 3}) * turn * shear * Scaling(k) * Transposed(shear);
        const QelAffineParts parts = Decomposed(m);
        EXPECT_TRUE(Near(Composed(parts), m, 2e-5f * (1 + std::fabs(k.y))))
            << k.x << ' ' << k.y << ' ' << k.z;
        EXPECT_EQ(parts.f, k.x < 0 ? -1 : 1);

        EXPECT_TRUE(Near(Composed(Inverse(parts)) * m, kQelIdentity, 1e-3f))
            << k.x << ' ' << k.y << ' ' << k.z;
    }
}

// Whole numbers, so that the determinant is exactly 0 and no rounding error counts as a direction.
TEST(PolarDecomposition, SingularMatrices) {
    const QelMatrix cases[] = {
        {{1, 2, 3, 0, 4, 5, 6, 0, 7, 8, 9, 0, 0, 0, 0, 1}},    // rank 2
        {{0, 2, 0, 0, -3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}},   // rank 2, turned
        {{2, 0, 0, 0, 0, -3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}},   // rank 2, mirrored
        {{1, 2, -1, 0, 3, 6, -3, 0, 2, 4, -2, 0, 0, 0, 0, 1}}, // rank 1
        {{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 5, 6, 7, 1}},    // rank 0
    };
    for (const QelMatrix& m : cases) {
        EXPECT_TRUE(Near(Composed(Decomposed(m)), m, 2e-5f)) << &m - cases;
    }
}

// Scaling along the axes needs no turn of the stretch, whatever the order of the factors.
TEST(PolarDecomposition, SnuggleKeepsTheStretchClose) {
    const QelSSEMatrix slight = RotationXYZ({0.05f, -0.1f, 0.08f});
    for (const QelVector3& k : {QelVector3{1, 2, 3}, {3, 2, 1}, {2, 3, 1}, {2, 1, 3}}) {
        const QelAffineParts parts = Decomposed(slight * Scaling(k) * Transposed(slight));
        EXPECT_TRUE(Near(QelVector3{parts.k.x, parts.k.y, parts.k.z}, k, 1e-4f));
        EXPECT_GT(std::fabs(parts.u.w), 0.99f);
    }
}

TEST(PolarDecomposition, OfATranslationIsExact) {
    const QelAffineParts parts = Decomposed(Translation({4, 5, 6}));
    const QelAffineParts expected = {{4, 5, 6, 0}, {0, 0, 0, 1}, {0, 0, 0, 1}, {1, 1, 1, 1}, 1};
    EXPECT_TRUE(Near(&parts.t.x, &expected.t.x, 17, 0));
}
