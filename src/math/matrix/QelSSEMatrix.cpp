#include "math/matrix/QelSSEMatrix.h"

std::optional<QelSSEMatrix> InverseInDouble(const QelSSEMatrix& m) {
    // Products of the 2x2 determinants of the first two columns with those of the other two.
    const auto minor = [&m](int column, int row1, int row2) {
        const float* a = m.Data() + 4 * column;
        const float* b = a + 4;
        return double{a[row1]} * b[row2] - double{a[row2]} * b[row1];
    };
    const double s0 = minor(0, 0, 1), s1 = minor(0, 0, 2), s2 = minor(0, 0, 3);
    const double s3 = minor(0, 1, 2), s4 = minor(0, 1, 3), s5 = minor(0, 2, 3);
    const double c0 = minor(2, 0, 1), c1 = minor(2, 0, 2), c2 = minor(2, 0, 3);
    const double c3 = minor(2, 1, 2), c4 = minor(2, 1, 3), c5 = minor(2, 2, 3);
    const double products[6] = {s0 * c5, -s1 * c4, s2 * c3, s3 * c2, -s4 * c1, s5 * c0};

    double determinant = 0, size = 0;
    for (const double product : products) {
        determinant += product;
        size += std::fabs(product);
    }
    constexpr double kRoundingErrors = 1e-12;
    if (!(std::fabs(determinant) > kRoundingErrors * size) || std::isinf(determinant))
        return std::nullopt;

    const QelSSEMatrix& e = m;
    const double adjugate[16] = {
        e[5] * c5 - e[6] * c4 + e[7] * c3,     -e[1] * c5 + e[2] * c4 - e[3] * c3,
        e[13] * s5 - e[14] * s4 + e[15] * s3,  -e[9] * s5 + e[10] * s4 - e[11] * s3,
        -e[4] * c5 + e[6] * c2 - e[7] * c1,    e[0] * c5 - e[2] * c2 + e[3] * c1,
        -e[12] * s5 + e[14] * s2 - e[15] * s1, e[8] * s5 - e[10] * s2 + e[11] * s1,
        e[4] * c4 - e[5] * c2 + e[7] * c0,     -e[0] * c4 + e[1] * c2 - e[3] * c0,
        e[12] * s4 - e[13] * s2 + e[15] * s0,  -e[8] * s4 + e[9] * s2 - e[11] * s0,
        -e[4] * c3 + e[5] * c1 - e[6] * c0,    e[0] * c3 - e[1] * c1 + e[2] * c0,
        -e[12] * s3 + e[13] * s1 - e[14] * s0, e[8] * s3 - e[9] * s1 + e[10] * s0,
    };
    QelSSEMatrix inverse;
    for (int i = 0; i < 16; ++i)
        inverse[i] = static_cast<float>(adjugate[i] / determinant);
    if (!IsFinite(inverse)) return std::nullopt;
    return inverse;
}
