// The point of a triangle nearest to a given point, and its distance.
#pragma once

#include "math/QelVector.h"
#include "math/QelVectorDouble.h"

// point = a + s (b - a) + t (c - a)
template <typename Vector>
struct QelTriangleClosestPointResult {
    decltype(Vector::x) s, t;
    Vector point;
};

// For QelVector3 and QelDouble3.
//
// Exact above the triangle and beyond the edge b-c. Beyond a corner the result is that corner, even
// if a point on an edge is slightly nearer. A triangle without area counts as its longest edge.
template <typename Vector>
QelTriangleClosestPointResult<Vector> QelClosestPointOnTriangle(const Vector& p, const Vector& a,
                                                                const Vector& b, const Vector& c);

inline float QelPointTriangleDistanceSquared(const QelVector3& p, const QelVector3& a,
                                             const QelVector3& b, const QelVector3& c) {
    const QelVector3 away = QelClosestPointOnTriangle(p, a, b, c).point - p;
    return Dot(away, away);
}
inline float QelPointTriangleDistance(const QelVector3& p, const QelVector3& a, const QelVector3& b,
                                      const QelVector3& c) {
    return std::sqrt(QelPointTriangleDistanceSquared(p, a, b, c));
}
