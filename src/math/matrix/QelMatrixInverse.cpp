// The inverse and the determinant of the axes, four lanes at a time. Cross products give whole rows
// of the inverse.
#include <cmath>

#include "base/QelAssert.h"
#include "math/matrix/QelMatrix.h"

namespace {

// (x, y, z, w) -> (y, z, x, w)
__m128 Next(__m128 v) { return _mm_shuffle_ps(v, v, _MM_SHUFFLE(3, 0, 2, 1)); }
// (x, y, z, w) -> (z, x, y, w)
__m128 Previous(__m128 v) { return _mm_shuffle_ps(v, v, _MM_SHUFFLE(3, 1, 0, 2)); }

__m128 CrossProduct(__m128 a, __m128 b) {
    return Next(_mm_sub_ps(_mm_mul_ps(a, Next(b)), _mm_mul_ps(Next(a), b)));
}

float Sum3(__m128 v) {
    const __m128 y = _mm_shuffle_ps(v, v, _MM_SHUFFLE(1, 1, 1, 1));
    return _mm_cvtss_f32(_mm_add_ss(_mm_add_ss(v, y), _mm_movehl_ps(v, v)));
}

// The six products of a 3x3 determinant, summed by sign. If the sums nearly cancel out, only
// rounding errors are left.
struct DeterminantSums {
    float positive, negative;

    DeterminantSums(__m128 c0, __m128 c1, __m128 c2) {
        const __m128 zero = _mm_setzero_ps();
        const __m128 a = _mm_mul_ps(_mm_mul_ps(c0, Next(c1)), Previous(c2));
        const __m128 b = _mm_sub_ps(zero, _mm_mul_ps(_mm_mul_ps(c0, Previous(c1)), Next(c2)));
        const __m128 aPositive = _mm_cmpge_ps(a, zero), bPositive = _mm_cmpge_ps(b, zero);
        positive = Sum3(_mm_add_ps(_mm_and_ps(aPositive, a), _mm_and_ps(bPositive, b)));
        negative = Sum3(_mm_add_ps(_mm_andnot_ps(aPositive, a), _mm_andnot_ps(bPositive, b)));
    }

    float Determinant() const { return positive + negative; }

    bool IsRoundingError() const {
        return (positive - negative) * 1e-6f > std::fabs(Determinant());
    }
};

// For determinants that single precision can't tell from 0.
std::optional<QelSSEMatrix> AffineInverseInDouble(QelSSEMatrix m) {
    for (int c = 0; c < 4; ++c)
        m.columns[c].w = c == 3 ? 1 : 0;
    const std::optional<QelSSEMatrix> inverse = InverseInDouble(m);
    QEL_ASSERT(inverse.has_value(), "The matrix can't be inverted");
    return inverse;
}

} // namespace

std::optional<QelSSEMatrix> AffineInverse(const QelSSEMatrix& m) {
    const __m128 c0 = m.columns[0], c1 = m.columns[1], c2 = m.columns[2];
    const DeterminantSums sums(c0, c1, c2);
    const float determinant = sums.Determinant();
    constexpr float kSmallest = 1e-36f, kLargest = 1e36f;
    if (sums.IsRoundingError() ||
        !(std::fabs(determinant) >= kSmallest && std::fabs(determinant) <= kLargest)) // NaN as well
        return AffineInverseInDouble(m);

    const __m128 r = _mm_set1_ps(1 / determinant);
    __m128 d0 = _mm_mul_ps(CrossProduct(c1, c2), r);
    __m128 d1 = _mm_mul_ps(CrossProduct(c2, c0), r);
    __m128 d2 = _mm_mul_ps(CrossProduct(c0, c1), r);
    __m128 d3 = _mm_setzero_ps();
    _MM_TRANSPOSE4_PS(d0, d1, d2, d3);

    const float4& translation = m.columns[3];
    __m128 t = _mm_mul_ps(_mm_set1_ps(translation.x), d0);
    t = _mm_add_ps(t, _mm_mul_ps(_mm_set1_ps(translation.y), d1));
    t = _mm_add_ps(t, _mm_mul_ps(_mm_set1_ps(translation.z), d2));
    // Every element went into this sum, so an infinite one or a NaN shows here.
    const __m128 zeros = _mm_mul_ps(t, _mm_setzero_ps());
    if (_mm_movemask_ps(_mm_cmpunord_ps(zeros, zeros))) return AffineInverseInDouble(m);
    return QelSSEMatrix{{d0, d1, d2, _mm_sub_ps(_mm_setr_ps(0, 0, 0, 1), t)}};
}

float Determinant3x3(const QelSSEMatrix& m) {
    return DeterminantSums(m.columns[0], m.columns[1], m.columns[2]).Determinant();
}
