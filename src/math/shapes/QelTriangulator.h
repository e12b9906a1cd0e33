// Turns polygons and point sets in a plane into triangles, by constrained Delaunay triangulation.
// Triangles are triples of point indices, counter-clockwise, each starting at its smallest index,
// and sorted, so that equal input gives equal output. No points are added; points that coincide
// count as the first of them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "math/float4.h"

// Thrown if there is no triangulation: fewer than three distinct points, collinear points, values
// that aren't finite, or more triangles than allowed.
struct TriangleFailure {
    std::string message;
};

struct QelPoint2D {
    double x, y;
};

// The inside of the closed ring through the points. Holes are connected by a bridge that the ring
// walks both ways. False, and no triangles, if edges cross.
bool QelTriangulatePolygon(std::span<const QelPoint2D> ring, int maxTriangles,
                           std::vector<int32_t>* triangles);

// The convex hull, keeping the edges of the ring. If two edges cross, the later one is dropped.
void QelTriangulatePolygonHull(std::span<const QelPoint2D> ring, int maxTriangles,
                               std::vector<int32_t>* triangles);

// The convex hull of points without edges.
void QelTriangulatePoints(std::span<const QelPoint2D> points, int maxTriangles,
                          std::vector<int32_t>* triangles);

// The convex hull of 3 to 32 coplanar points in space, as triangles of three points each. `axis` is
// the DominantAxis of the plane. None if there is no triangulation.
std::optional<std::vector<float4>> QelTriangulatePlanarPolygon(std::span<const float4> points,
                                                               int axis);
