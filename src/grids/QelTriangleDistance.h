// The point of a triangle that lies nearest to a given point, and its distance.
#pragma once

#include "grids/GridAlgebra.h"

// point = a + s (b - a) + t (c - a)
template <typename Vector>
struct QelTriangleClosestPointResult {
    decltype(Vector::x) s, t;
    Vector point;
};

// For QelVector3 and QelDoubleVector3. `result` may be null.
//
// Exact above the triangle and beyond the edge b-c. In the regions beyond the corners the answer is
// the corner, even where a point on an edge lies a little nearer. A triangle without an area counts
// as its longest edge.
template <typename Vector>
void QelClosestPointOnTriangle(Vector* out, const Vector& p, const Vector& a, const Vector& b,
                               const Vector& c,
                               QelTriangleClosestPointResult<Vector>* result = nullptr);

float QelPointTriangleDistance(const QelVector3& p, const QelVector3& a, const QelVector3& b,
                               const QelVector3& c,
                               QelTriangleClosestPointResult<QelVector3>* result = nullptr);
float QelPointTriangleDistanceSquared(const QelVector3& p, const QelVector3& a, const QelVector3& b,
                                      const QelVector3& c,
                                      QelTriangleClosestPointResult<QelVector3>* result = nullptr);
