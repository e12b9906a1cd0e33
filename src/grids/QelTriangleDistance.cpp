#include "grids/QelTriangleDistance.h"

#include <algorithm>

namespace {

// The squared distance from p to a + s E0 + t E1 is a quadratic in s and t with these coefficients.
template <typename Real>
struct Quadratic {
    Real e0e0, e0e1, e1e1; // the edges b - a and c - a
    Real e0d, e1d;         // with d = a - p
};

template <typename Real>
struct Weights {
    Real s, t;
};

// Clamps n / d to an edge that runs from 0 to 1.
template <typename Real>
Real Along(Real n, Real d) {
    if (n <= 0) return 0;
    return n >= d ? 1 : n / d;
}

template <typename Real>
Weights<Real> NearestOnEdgeBC(const Quadratic<Real>& q) {
    const Real s = Along((q.e1e1 + q.e1d) - (q.e0e1 + q.e0d), q.e0e0 - 2 * q.e0e1 + q.e1e1);
    return {s, 1 - s};
}

template <typename Real>
Weights<Real> NearestOnLongestEdge(const Quadratic<Real>& q) {
    const Real bc = q.e0e0 - 2 * q.e0e1 + q.e1e1;
    if (bc > std::max(q.e0e0, q.e1e1)) return NearestOnEdgeBC(q);
    if (q.e0e0 >= q.e1e1) return {Along(-q.e0d, q.e0e0), 0};
    return {0, Along(-q.e1d, q.e1e1)};
}

// The lines through the edges divide the plane into seven regions, which the signs of s, t and 1 -
// s - t tell apart.
template <typename Real>
Weights<Real> Nearest(const Quadratic<Real>& q) {
    const Real determinant = q.e0e0 * q.e1e1 - q.e0e1 * q.e0e1;
    if (!(determinant > 0)) return NearestOnLongestEdge(q);
    const Real s = q.e0e1 * q.e1d - q.e1e1 * q.e0d;
    const Real t = q.e0e1 * q.e0d - q.e0e0 * q.e1d;
    if (s + t > determinant) {
        if (s < 0) return {0, 1};
        if (t < 0) return {1, 0};
        return NearestOnEdgeBC(q);
    }
    if (s < 0) return {0, t < 0 ? 0 : Along(-q.e1d, q.e1e1)};
    if (t < 0) return {Along(-q.e0d, q.e0e0), 0};
    return {s / determinant, t / determinant};
}

} // namespace

template <typename Vector>
QelTriangleClosestPointResult<Vector> QelClosestPointOnTriangle(const Vector& p, const Vector& a,
                                                                const Vector& b, const Vector& c) {
    const Vector e0 = b - a, e1 = c - a, d = a - p;
    const auto [s, t] = Nearest(Quadratic<decltype(Vector::x)>{
        Dot(e0, e0), Dot(e0, e1), Dot(e1, e1), Dot(e0, d), Dot(e1, d)});
    return {s, t, a + s * e0 + t * e1};
}

template QelTriangleClosestPointResult<QelVector3> QelClosestPointOnTriangle(const QelVector3&,
                                                                             const QelVector3&,
                                                                             const QelVector3&,
                                                                             const QelVector3&);
template QelTriangleClosestPointResult<QelDouble3> QelClosestPointOnTriangle(const QelDouble3&,
                                                                             const QelDouble3&,
                                                                             const QelDouble3&,
                                                                             const QelDouble3&);
