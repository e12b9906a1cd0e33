// Turns polygons and point sets of a plane into triangles, by constrained Delaunay triangulation.
// Triangles are triples of point indices. They run counter-clockwise, each starts at its smallest
// index, and they are sorted, so that equal input gives equal output. No point is ever added;
// points that coincide count as the first of them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "math/float4.h"

// Thrown for what can't be triangulated: fewer than three distinct points, points on one line,
// values that aren't finite, more triangles than allowed.
struct TriangleFailure {
    std::string message;
};

struct QelPoint2D {
    double x, y;
};

// The inside of the ring that joins the points in their order and closes at the first. A bridge
// that the ring walks both ways leads to a hole. False, and no triangles, when edges cross.
bool QelTriangulatePolygon(std::span<const QelPoint2D> ring, int maxTriangles,
                           std::vector<int32_t>* triangles);

// The whole convex hull, keeping the edges of the ring. Of two edges that cross, the later is
// dropped.
void QelTriangulatePolygonHull(std::span<const QelPoint2D> ring, int maxTriangles,
                               std::vector<int32_t>* triangles);

// The convex hull of points without edges.
void QelTriangulatePoints(std::span<const QelPoint2D> points, int maxTriangles,
                          std::vector<int32_t>* triangles);

// The convex hull of 3 to 32 points of one plane in space, as triangles of three points each.
// `axis` is the DominantAxis of the plane. None when the triangles can't be made.
std::optional<std::vector<float4>> QelTriangulatePlanarPolygon(std::span<const float4> points,
                                                               int axis);
