// The engine's 4x4 matrix: four aligned columns in OpenGL's order. Points are column vectors, and
// in `a * b`, b acts first.
//
// QelMatrix in the host's records holds the same sixteen floats without alignment. QelMatrix.h
// converts between the two and has the builders.
#pragma once

#include <cmath>
#include <optional>

#include "math/float4.h"

struct QelMatrix;

struct QelSSEMatrix {
    float4 columns[4]; // the images of the three axes, and the translation

    QelSSEMatrix() = default; // leaves the values undefined, as float4 does
    constexpr QelSSEMatrix(const float4 (&c)[4]) : columns{c[0], c[1], c[2], c[3]} {}
    inline QelSSEMatrix(const QelMatrix& m);
    inline operator QelMatrix() const;

    // Element 4c + r is column c, row r.
    float& operator[](int element) { return columns[element >> 2][element & 3]; }
    const float& operator[](int element) const { return columns[element >> 2][element & 3]; }

    float* Data() { return &columns[0].x; }
    const float* Data() const { return &columns[0].x; }

    static constexpr QelSSEMatrix Scaling(float x, float y, float z) {
        return {{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0, 0, 0, 1}}};
    }
    static constexpr QelSSEMatrix Translation(float x, float y, float z) {
        return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, y, z, 1}}};
    }
    static constexpr QelSSEMatrix Identity() { return Scaling(1, 1, 1); }
};

// The full product, without a division by w.
inline float4 operator*(const QelSSEMatrix& m, const float4& v) {
    return (m.columns[0] * v.x + m.columns[1] * v.y) + (m.columns[2] * v.z + m.columns[3] * v.w);
}

// The same with w taken as 1. Doesn't divide by w, which a projective matrix leaves in the result.
inline float4 TransformPoint(const QelSSEMatrix& m, const float4& p) {
    return (m.columns[0] * p.x + m.columns[1] * p.y) + (m.columns[2] * p.z + m.columns[3]);
}

// The same with w taken as 0.
inline float4 TransformDirection(const QelSSEMatrix& m, const float4& v) {
    return m.columns[0] * v.x + m.columns[1] * v.y + m.columns[2] * v.z;
}

inline QelSSEMatrix operator*(const QelSSEMatrix& a, const QelSSEMatrix& b) {
    return {{a * b.columns[0], a * b.columns[1], a * b.columns[2], a * b.columns[3]}};
}

// Each of the sixteen elements times s, the last one too.
inline QelSSEMatrix operator*(float s, const QelSSEMatrix& m) {
    return {{s * m.columns[0], s * m.columns[1], s * m.columns[2], s * m.columns[3]}};
}

inline QelSSEMatrix Transposed(const QelSSEMatrix& m) {
    __m128 c0 = m.columns[0], c1 = m.columns[1], c2 = m.columns[2], c3 = m.columns[3];
    _MM_TRANSPOSE4_PS(c0, c1, c2, c3);
    return {{c0, c1, c2, c3}};
}

inline bool IsFinite(const QelSSEMatrix& m) {
    // x * 0 is NaN only for infinity and NaN.
    const float4 zero(0.0f);
    const float4 sum =
        (m.columns[0] * zero + m.columns[1] * zero) + (m.columns[2] * zero + m.columns[3] * zero);
    return _mm_movemask_ps(_mm_cmpunord_ps(sum, sum)) == 0;
}

// Slower, for determinants beyond the range of single precision. None if the matrix is singular or
// the inverse doesn't fit into floats.
std::optional<QelSSEMatrix> InverseInDouble(const QelSSEMatrix& m);

// A 2x2 matrix in one register, column by column: its first column has the elements 0 and 1.
struct QelBlock {
    __m128 v;

    template <int a, int b, int c, int d>
    __m128 Lanes() const {
        return _mm_shuffle_ps(v, v, _MM_SHUFFLE(d, c, b, a));
    }
    friend QelBlock operator*(QelBlock a, QelBlock b) {
        return {_mm_add_ps(_mm_mul_ps(a.Lanes<0, 1, 0, 1>(), b.Lanes<0, 0, 2, 2>()),
                           _mm_mul_ps(a.Lanes<2, 3, 2, 3>(), b.Lanes<1, 1, 3, 3>()))};
    }
    friend QelBlock operator*(__m128 s, QelBlock a) { return {_mm_mul_ps(s, a.v)}; }
    friend QelBlock operator-(QelBlock a, QelBlock b) { return {_mm_sub_ps(a.v, b.v)}; }
};

// The inverse times the determinant.
inline QelBlock Adjugate(QelBlock a) {
    return {_mm_xor_ps(a.Lanes<3, 1, 2, 0>(), _mm_setr_ps(0, -0.0f, -0.0f, 0))};
}

inline __m128 WithoutSign(__m128 v) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), v); }

// In every lane of the result.
inline __m128 SumOfLanes(__m128 v) {
    const __m128 pairs = _mm_add_ps(v, _mm_shuffle_ps(v, v, 0x4E));
    return _mm_add_ps(pairs, _mm_shuffle_ps(pairs, pairs, 0xB1));
}

// None if the matrix is singular or the inverse isn't finite.
//
// Made of the four 2x2 blocks, a and c above b and d, as if they were numbers.
inline std::optional<QelSSEMatrix> Inverse(const QelSSEMatrix& m) {
    const __m128 c0 = m.columns[0], c1 = m.columns[1], c2 = m.columns[2], c3 = m.columns[3];
    const QelBlock a = {_mm_movelh_ps(c0, c1)}, b = {_mm_movehl_ps(c1, c0)};
    const QelBlock c = {_mm_movelh_ps(c2, c3)}, d = {_mm_movehl_ps(c3, c2)};

    // The determinants of a, b, c, d.
    const __m128 products = _mm_mul_ps(_mm_shuffle_ps(c0, c2, 0x88), _mm_shuffle_ps(c1, c3, 0xDD));
    const __m128 crossed = _mm_mul_ps(_mm_shuffle_ps(c0, c2, 0xDD), _mm_shuffle_ps(c1, c3, 0x88));
    const QelBlock of = {_mm_sub_ps(products, crossed)};
    const __m128 ofA = of.Lanes<0, 0, 0, 0>(), ofB = of.Lanes<1, 1, 1, 1>(),
                 ofC = of.Lanes<2, 2, 2, 2>(), ofD = of.Lanes<3, 3, 3, 3>();

    const QelBlock ac = Adjugate(a) * c, db = Adjugate(d) * b;
    const QelBlock x = Adjugate(ofD * a - c * db), y = Adjugate(ofC * b - d * Adjugate(ac));
    const QelBlock z = Adjugate(ofB * c - a * Adjugate(db)), w = Adjugate(ofA * d - b * ac);

    // The determinant is ofA * ofD + ofB * ofC less the trace of ac * db. Its size is what these
    // add up to when nothing cancels out.
    const auto pairs = [](QelBlock of) { // each of them in two lanes, and half of it in each
        return _mm_mul_ps(_mm_set1_ps(0.5f), _mm_mul_ps(of.v, of.Lanes<3, 2, 1, 0>()));
    };
    const QelBlock sizes = {_mm_add_ps(WithoutSign(products), WithoutSign(crossed))};
    const __m128 trace = _mm_mul_ps(ac.v, db.Lanes<0, 2, 1, 3>());
    const __m128 determinant = SumOfLanes(_mm_sub_ps(pairs(of), trace));
    const __m128 size = SumOfLanes(_mm_add_ps(pairs(sizes), WithoutSign(trace)));

    const __m128 scale = _mm_div_ps(_mm_set1_ps(1), determinant);
    const __m128 i0 = _mm_mul_ps(scale, _mm_movelh_ps(x.v, z.v)),
                 i1 = _mm_mul_ps(scale, _mm_movehl_ps(z.v, x.v)),
                 i2 = _mm_mul_ps(scale, _mm_movelh_ps(y.v, w.v)),
                 i3 = _mm_mul_ps(scale, _mm_movehl_ps(w.v, y.v));

    // Where much cancels out, as in projections, too much of the rest are rounding errors.
    const __m128 least = _mm_mul_ps(_mm_set1_ps(1e-2f), size);
    const __m128 isExact = _mm_cmpgt_ps(WithoutSign(determinant), least);
    const __m128 sum = _mm_add_ps(_mm_add_ps(i0, i1), _mm_add_ps(i2, i3));
    const __m128 isFinite = _mm_cmpeq_ps(_mm_sub_ps(sum, sum), _mm_setzero_ps());
    if (_mm_movemask_ps(_mm_and_ps(isExact, isFinite)) != 0xF) [[unlikely]]
        return InverseInDouble(m);
    return QelSSEMatrix{{i0, i1, i2, i3}};
}
