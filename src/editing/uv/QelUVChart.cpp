#include "editing/uv/QelUVChart.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshEdges.h"

namespace {

QelVector3 PositionOf(const QelMesh& mesh, uint32_t vertex) {
    return QelMeshHasVertex(mesh, vertex) ? mesh.vertex[vertex] : QelVector3{0, 0, 0};
}

void SetUpPlane(QelUVChart* chart, const QelMesh& mesh, const QelMeshFace& face) {
    chart->material = face.materialID;
    chart->normal = Normalized(face.faceNormal);
    const auto [first, second] = PerpendicularBasis(chart->normal);
    chart->firstAxis = Normalized(first); // or right angles would be lost
    chart->secondAxis = Normalized(second);
    const auto corners = QelCornersOf(face);
    if (!corners.empty()) chart->origin = PositionOf(mesh, corners[0]);
}

// ---- Growing

void AddFace(QelUVChart* chart, QelUVLayout* layout, uint32_t index,
             QelLooseGeomElementQuadtree* quadtree) {
    const QelMeshFace& face = layout->mesh.face[index];
    const size_t count = size_t(std::max(face.numPoints, 1)); // null would mean a free face
    auto* texCoords = static_cast<uint32_t*>(QelMemoryAllocTracked(count * sizeof(uint32_t), true));
    layout->corners[index].reset(texCoords);
    std::fill_n(texCoords, count, 0);

    QelUVFaceRect rect = {index, chart->corners.size()};
    for (const uint32_t vertex : QelCornersOf(face)) {
        const QelVector2 point = QelUVChartProject(*chart, PositionOf(layout->mesh, vertex));
        rect.min = {std::min(rect.min.x, point.x), std::min(rect.min.y, point.y)};
        rect.max = {std::max(rect.max.x, point.x), std::max(rect.max.y, point.y)};
        chart->corners.push_back(point);
        chart->vertices.try_emplace(vertex, 0);
    }
    if (!quadtree->Insert(uint32_t(chart->faces.size()), rect.min, rect.max)) QelThrowMemoryError();
    chart->faces.push_back(rect);
}

// The other side of an edge if it belongs to a face, else null.
const QelMeshHalfEdge* FindOtherSide(const QelMesh& mesh, uint32_t halfEdge) {
    if (halfEdge & kQelHalfEdgeNoneBit) return nullptr;
    if (!QEL_ASSERT((halfEdge & kQelHalfEdgeNumberMask) < uint32_t(mesh.numEdges),
                    "The mesh has no such edge"))
        return nullptr;
    const QelMeshHalfEdge* other = QelMeshGetOppositeHalfEdge(mesh, halfEdge);
    return other && uint32_t(other->face) < uint32_t(mesh.faces) ? other : nullptr;
}

// ---- Overlaps

struct Range {
    float low, high;
};

Range ProjectOnto(const QelVector2& axis, std::span<const QelVector2> outline) {
    Range range = {INFINITY, -INFINITY};
    for (const QelVector2& point : outline) {
        const float along = axis.x * point.x + axis.y * point.y;
        range = {std::min(range.low, along), std::max(range.high, along)};
    }
    return range;
}

// Neighbours share a side, so a small overlap is rounding.
bool StartsBehind(const Range& a, const Range& b) {
    constexpr float kTolerance = 0.01f;
    return a.low + kTolerance * (a.high - a.low) > b.high;
}

// Whether a line along one of the sides of `a` separates the two outlines.
bool IsSeparatedAlongSides(std::span<const QelVector2> a, std::span<const QelVector2> b) {
    QelVector2 previous = a.back();
    for (const QelVector2& point : a) {
        const QelVector2 across = {previous.y - point.y, point.x - previous.x};
        const Range rangeA = ProjectOnto(across, a), rangeB = ProjectOnto(across, b);
        if (StartsBehind(rangeA, rangeB) || StartsBehind(rangeB, rangeA)) return true;
        previous = point;
    }
    return false;
}

// One face's part of the flattened corners.
std::span<const QelVector2> OutlineOf(const QelUVChart& chart, size_t number) {
    const size_t first = chart.faces[number].firstCorner;
    const bool isLast = number + 1 == chart.faces.size();
    const size_t end = isLast ? chart.corners.size() : chart.faces[number + 1].firstCorner;
    return std::span(chart.corners).subspan(first, end - first);
}

// ---- Laying flat

// The angle of the outline's shortest side: for a square, an edge and not its diagonal.
double FindSideAngle(std::span<const QelVector2> outline) {
    QelVector2 shortest = {INFINITY, 0};
    for (size_t i = 0; i < outline.size(); ++i) {
        const QelVector2 &a = outline[i], &b = outline[(i + 1) % outline.size()];
        const QelVector2 side = {b.x - a.x, b.y - a.y};
        if (std::hypot(side.x, side.y) < std::hypot(shortest.x, shortest.y)) shortest = side;
    }
    return std::atan2(shortest.y, shortest.x);
}

// The direction in which the points spread most, as an angle from 0 to pi. Squares and discs have
// none; they are aligned with a side of their first face, so that a square fills its rectangle.
double FindPrincipalAngle(std::span<const QelVector2> points,
                          std::span<const QelVector2> firstFace) {
    double meanX = 0, meanY = 0;
    for (const QelVector2& p : points) {
        meanX += p.x / double(points.size());
        meanY += p.y / double(points.size());
    }
    double xx = 0, yy = 0, xy = 0;
    for (const QelVector2& p : points) {
        const double x = p.x - meanX, y = p.y - meanY;
        xx += x * x;
        yy += y * y;
        xy += x * y;
    }
    constexpr double kRound = 1e-5;
    if (std::hypot(2 * xy, xx - yy) <= kRound * (xx + yy)) return FindSideAngle(firstFace);
    constexpr double kRounding = 1e-8;
    const double angle = std::atan2(2 * xy, xx - yy) / 2;
    return angle < -kRounding ? angle + std::numbers::pi : angle;
}

void Rotate(std::span<QelVector2> points, double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    for (QelVector2& p : points)
        p = {float(c * p.x - s * p.y), float(s * p.x + c * p.y)};
}

void Measure(QelUVChart* chart, std::span<const QelVector2> points) {
    if (points.empty()) return;
    const auto [left, right] = std::ranges::minmax(points, {}, &QelVector2::x);
    const auto [low, high] = std::ranges::minmax(points, {}, &QelVector2::y);
    chart->minU = left.x;
    chart->minV = low.y;
    chart->width = right.x - left.x;
    chart->height = high.y - low.y;
}

} // namespace

QelVector2 QelUVChartProject(const QelUVChart& chart, const QelVector3& point) {
    constexpr float kNoDirection = 1e-6f;
    const QelVector3 offset = point - chart.origin;
    QelVector2 projected = {Dot(offset, chart.firstAxis), Dot(offset, chart.secondAxis)};
    const float length = std::sqrt(projected.x * projected.x + projected.y * projected.y);
    if (length > kNoDirection) {
        projected = projected * (Length(offset) / length);
    }
    return IsFinite(projected) ? projected : QelVector2{0, 0};
}

void QelUVChartGrow(QelUVChart* chart, QelUVLayout* layout, uint32_t face, float threshold,
                    QelLooseGeomElementQuadtree* quadtree) {
    constexpr float kSteepest = 0.125f; // such a face may still join, but nothing grows from it
    constexpr size_t kLongestPath = 3000;
    const QelMesh& mesh = layout->mesh;
    if (!QEL_ASSERT(face < uint32_t(mesh.faces), "The mesh has no such face")) return;
    SetUpPlane(chart, mesh, mesh.face[face]);
    AddFace(chart, layout, face, quadtree);

    // The path from the first face to the current one, with the next side to cross at each.
    struct Visit {
        uint32_t face;
        int side;
    };
    std::vector<Visit> path = {{face, 0}};
    while (!path.empty()) {
        Visit& at = path.back();
        if (at.side == 3) {
            path.pop_back();
            continue;
        }
        const QelMeshHalfEdge* across =
            FindOtherSide(mesh, mesh.face[at.face].halfEdgeIndexes[at.side++]);
        if (!across || layout->corners[across->face]) continue;
        const QelMeshFace& neighbour = mesh.face[across->face];
        const float cosine = std::fabs(Dot(neighbour.faceNormal, chart->normal));
        const bool isFlat = cosine > threshold;
        if (neighbour.materialID != chart->material || !(isFlat || cosine > kSteepest) ||
            QelUVChartFaceOverlaps(chart, mesh, uint32_t(across->face), *quadtree))
            continue;
        AddFace(chart, layout, uint32_t(across->face), quadtree);
        if (isFlat && path.size() < kLongestPath) path.push_back({uint32_t(across->face), 0});
    }
}

bool QelUVChartFaceOverlaps(QelUVChart* chart, const QelMesh& mesh, uint32_t face,
                            const QelLooseGeomElementQuadtree& quadtree) {
    std::vector<QelVector2>& outline = chart->outline;
    outline.clear();
    for (const uint32_t vertex : QelCornersOf(mesh.face[face]))
        outline.push_back(QelUVChartProject(*chart, PositionOf(mesh, vertex)));
    if (outline.empty()) return false;
    const auto [left, right] = std::ranges::minmax(outline, {}, &QelVector2::x);
    const auto [low, high] = std::ranges::minmax(outline, {}, &QelVector2::y);
    chart->nearby.clear();
    quadtree.Query({(left.x + right.x) / 2, (low.y + high.y) / 2},
                   {right.x - left.x, high.y - low.y}, &chart->nearby);
    for (const uint32_t id : chart->nearby) {
        const QelUVFaceRect& other = chart->faces[id];
        if (other.min.x > right.x || other.max.x < left.x || other.min.y > high.y ||
            other.max.y < low.y)
            continue;
        const std::span otherOutline = OutlineOf(*chart, id);
        if (!IsSeparatedAlongSides(outline, otherOutline) &&
            !IsSeparatedAlongSides(otherOutline, outline))
            return true;
    }
    return false;
}

void QelUVChartFinalize(QelUVChart* chart, QelUVLayout* layout) {
    const QelMesh& mesh = layout->mesh;
    uint32_t next = chart->firstTexCoord;
    for (auto& [vertex, texCoord] : chart->vertices) {
        QEL_ASSERT(QelMeshHasVertex(mesh, vertex), "The mesh has no such vertex");
        layout->texCoords[next] = QelUVChartProject(*chart, PositionOf(mesh, vertex));
        texCoord = next++;
    }
    const std::span points(layout->texCoords.begin() + chart->firstTexCoord,
                           layout->texCoords.begin() + chart->endTexCoord);
    Rotate(points, -FindPrincipalAngle(points, OutlineOf(*chart, 0)));
    Measure(chart, points);

    for (const QelUVFaceRect& rect : chart->faces) {
        const auto corners = QelCornersOf(mesh.face[rect.face]);
        std::ranges::transform(corners, layout->corners[rect.face].get(),
                               [&](uint32_t vertex) { return chart->vertices.at(vertex); });
    }
}
