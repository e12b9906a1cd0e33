// Triangles and quads are by far the most common polygons, so they have a direct solution that
// gives the same triangles as the general triangulator. Polygons whose determinants are smaller
// than the possible rounding error go to the general one.
#include "math/shapes/QelTriangulator.h"

#include <algorithm>
#include <cmath>

#include "math/shapes/QelConstrainedDelaunay.h"

namespace {

// The largest relative errors of the two determinants in double precision.
constexpr double kOrientationError = 3.4e-16;
constexpr double kCircleError = 1.2e-15;

// Positive if a, b, c run counter-clockwise; 0 if that isn't certain.
int Orientation(const QelPoint2D& a, const QelPoint2D& b, const QelPoint2D& c) {
    const double left = (a.x - c.x) * (b.y - c.y), right = (a.y - c.y) * (b.x - c.x);
    const double determinant = left - right;
    if (!(std::fabs(determinant) > kOrientationError * (std::fabs(left) + std::fabs(right))))
        return 0; // NaN as well
    return determinant > 0 ? 1 : -1;
}

// Positive if d is inside the circle through a, b, c, which run counter-clockwise; 0 if that isn't
// certain.
int InCircle(const QelPoint2D& a, const QelPoint2D& b, const QelPoint2D& c, const QelPoint2D& d) {
    const double ax = a.x - d.x, ay = a.y - d.y, bx = b.x - d.x, by = b.y - d.y;
    const double cx = c.x - d.x, cy = c.y - d.y;
    const double a2 = ax * ax + ay * ay, b2 = bx * bx + by * by, c2 = cx * cx + cy * cy;
    const double determinant =
        a2 * (bx * cy - cx * by) + b2 * (cx * ay - ax * cy) + c2 * (ax * by - bx * ay);
    const double size = a2 * (std::fabs(bx * cy) + std::fabs(cx * by)) +
                        b2 * (std::fabs(cx * ay) + std::fabs(ax * cy)) +
                        c2 * (std::fabs(ax * by) + std::fabs(bx * ay));
    if (!(std::fabs(determinant) > kCircleError * size)) return 0;
    return determinant > 0 ? 1 : -1;
}

// Exact for sides along the axes, which most rectangles have.
bool IsRightAngle(const QelPoint2D& a, const QelPoint2D& corner, const QelPoint2D& b) {
    return (a.x - corner.x) * (b.x - corner.x) == 0 && (a.y - corner.y) * (b.y - corner.y) == 0;
}

// The lower end of the diagonal that splits the quad, or -1 if that isn't certain. `turns` are the
// orientations at its corners.
int FindDiagonal(std::span<const QelPoint2D> quad, const int turns[4]) {
    const int sum = turns[0] + turns[1] + turns[2] + turns[3];
    if (!turns[0] || !turns[1] || !turns[2] || !turns[3] || sum == 0) return -1;
    if (std::abs(sum) == 2) { // not convex: the diagonal starts at the corner that turns back
        const int back = sum > 0 ? -1 : 1;
        return turns[0] == back || turns[2] == back ? 0 : 1;
    }

    const int circle = sum > 0 ? InCircle(quad[0], quad[1], quad[2], quad[3])
                               : InCircle(quad[2], quad[1], quad[0], quad[3]);
    if (circle) return circle > 0 ? 1 : 0;
    if (!IsRightAngle(quad[0], quad[1], quad[2]) || !IsRightAngle(quad[2], quad[3], quad[0]))
        return -1;

    // All corners are on one circle, so both diagonals are valid. The general triangulator treats
    // the rightmost (then highest) point as outside the circle of the others.
    const auto lower = [](const QelPoint2D& a, const QelPoint2D& b) {
        return a.x != b.x ? a.x < b.x : a.y < b.y;
    };
    const auto furthest = std::max_element(quad.begin(), quad.end(), lower) - quad.begin();
    return furthest % 2 ? 0 : 1;
}

bool TriangulateTriangle(std::span<const QelPoint2D> ring, std::vector<int32_t>* triangles) {
    const int orientation = Orientation(ring[0], ring[1], ring[2]);
    if (orientation > 0) triangles->assign({0, 1, 2});
    if (orientation < 0) triangles->assign({0, 2, 1});
    return orientation != 0;
}

bool TriangulateQuad(std::span<const QelPoint2D> ring, std::vector<int32_t>* triangles) {
    const int turns[4] = {
        Orientation(ring[3], ring[0], ring[1]), Orientation(ring[0], ring[1], ring[2]),
        Orientation(ring[1], ring[2], ring[3]), Orientation(ring[2], ring[3], ring[0])};
    const int diagonal = FindDiagonal(ring, turns);
    if (diagonal < 0) return false;

    const bool counterClockwise = turns[0] + turns[1] + turns[2] + turns[3] > 0;
    if (diagonal == 0 && counterClockwise) triangles->assign({0, 1, 2, 0, 2, 3});
    if (diagonal == 0 && !counterClockwise) triangles->assign({0, 2, 1, 0, 3, 2});
    if (diagonal == 1 && counterClockwise) triangles->assign({0, 1, 3, 1, 2, 3});
    if (diagonal == 1 && !counterClockwise) triangles->assign({0, 3, 1, 1, 3, 2});
    return true;
}

bool Triangulate(std::span<const QelPoint2D> points, QelTriangulatedArea area, int maxTriangles,
                 std::vector<int32_t>* triangles) {
    triangles->clear();
    for (const QelPoint2D& point : points)
        if (!std::isfinite(point.x) || !std::isfinite(point.y))
            throw TriangleFailure{"A point isn't finite"};
    if (points.size() < 3) throw TriangleFailure{"Fewer than three points"};
    return QelConstrainedDelaunay(points, area, maxTriangles, triangles);
}

} // namespace

bool QelTriangulatePolygon(std::span<const QelPoint2D> ring, int maxTriangles,
                           std::vector<int32_t>* triangles) {
    if (ring.size() == 3 && maxTriangles >= 1 && TriangulateTriangle(ring, triangles)) return true;
    if (ring.size() == 4 && maxTriangles >= 2 && TriangulateQuad(ring, triangles)) return true;
    return Triangulate(ring, QelTriangulatedArea::InsideRing, maxTriangles, triangles);
}

void QelTriangulatePolygonHull(std::span<const QelPoint2D> ring, int maxTriangles,
                               std::vector<int32_t>* triangles) {
    Triangulate(ring, QelTriangulatedArea::HullWithRing, maxTriangles, triangles);
}

void QelTriangulatePoints(std::span<const QelPoint2D> points, int maxTriangles,
                          std::vector<int32_t>* triangles) {
    Triangulate(points, QelTriangulatedArea::Hull, maxTriangles, triangles);
}

std::optional<std::vector<float4>> QelTriangulatePlanarPolygon(std::span<const float4> points,
                                                               int axis) {
    constexpr size_t kMaxPoints = 32;
    if (points.size() < 3 || points.size() > kMaxPoints) return std::nullopt;

    const int across = axis == 0 ? 1 : 0, up = axis == 2 ? 1 : 2;
    std::vector<QelPoint2D> projected;
    for (const float4& point : points)
        projected.push_back({point[across], point[up]});

    std::vector<int32_t> corners;
    try {
        QelTriangulatePoints(projected, 2 * kMaxPoints, &corners);
    } catch (const TriangleFailure&) {
        return std::nullopt;
    }
    std::vector<float4> triangles;
    for (const int32_t corner : corners)
        triangles.push_back(points[corner]);
    return triangles;
}
