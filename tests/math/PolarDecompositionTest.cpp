#include "math/matrix/QelPolarDecomposition.h"

#include <gtest/gtest.h>

#include "MatrixChecks.h"

namespace {

// Column-major, so that the products read as usual.
QelMatrix Rotation(const QelHQuat& q) {
    QelMatrix m;
    QelQuatToMatrix({q.w, q.x, q.y, q.z}, &m); // turns by the conjugate, which the transpose mends
    QelMatrixTranspose(m, &m);
    return m;
}

QelMatrix Composed(const QelAffineParts& parts) {
    const QelMatrix u = Rotation(parts.u);
    QelMatrix uBack;
    QelMatrixTranspose(u, &uBack);
    return Moved({parts.t.x, parts.t.y, parts.t.z}) * Scaled({parts.f, parts.f, parts.f}) *
           Rotation(parts.q) * u * Scaled({parts.k.x, parts.k.y, parts.k.z}) * uBack;
}

QelAffineParts Decomposed(QelMatrix m) {
    QelMatrixTranspose(m, &m);
    QelAffineParts parts;
    QelDecomposeAffine(m, &parts);
    return parts;
}

} // namespace

TEST(PolarDecomposition, PartsMakeTheMatrixAgain) {
    const QelMatrix turn = Turned({0.4f, -1.1f, 2}), shear = Turned({1, 0.2f, -0.6f});
    QelMatrix shearBack;
    QelMatrixTranspose(shear, &shearBack);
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
        const QelMatrix m = Moved({1, -2, 3}) * turn * shear * Scaled(k) * shearBack;
        const QelAffineParts parts = Decomposed(m);
        EXPECT_TRUE(Near(Composed(parts), m, 2e-5f * (1 + std::fabs(k.y))))
            << k.x << ' ' << k.y << ' ' << k.z;
        EXPECT_EQ(parts.f, k.x < 0 ? -1 : 1);

        QelAffineParts inverse;
        QelInvertAffineParts(parts, &inverse);
        EXPECT_TRUE(Near(Composed(inverse) * m, kQelIdentity, 1e-3f))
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
    const QelMatrix slight = Turned({0.05f, -0.1f, 0.08f});
    QelMatrix back;
    QelMatrixTranspose(slight, &back);
    for (const QelVector3& k : {QelVector3{1, 2, 3}, {3, 2, 1}, {2, 3, 1}, {2, 1, 3}}) {
        const QelAffineParts parts = Decomposed(slight * Scaled(k) * back);
        EXPECT_TRUE(Near({parts.k.x, parts.k.y, parts.k.z}, k, 1e-4f));
        EXPECT_GT(std::fabs(parts.u.w), 0.99f);
    }
}

TEST(PolarDecomposition, OfATranslationIsExact) {
    const QelAffineParts parts = Decomposed(Moved({4, 5, 6}));
    const QelAffineParts expected = {{4, 5, 6, 0}, {0, 0, 0, 1}, {0, 0, 0, 1}, {1, 1, 1, 1}, 1};
    EXPECT_TRUE(Near(&parts.t.x, &expected.t.x, 17, 0));
}
