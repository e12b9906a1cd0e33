#include "grids/loose/QelLooseMeshVertexOctree.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"

namespace {

// Cells of the fifth level, numbered so that every node above it covers a contiguous range.
constexpr int kSortLevels = 5;
constexpr uint32_t kSortCells = 1 << (3 * kSortLevels);

// NaN ends up in the first cell, since max() then returns its first argument.
uint16_t SortCell(const QelVector3& gridPoint) {
    constexpr float kCells = 1 << kSortLevels;
    uint32_t cell = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const auto place =
            static_cast<uint32_t>(std::min(std::max(0.0f, gridPoint[axis] * kCells), kCells - 1));
        for (int level = 0; level < kSortLevels; ++level)
            cell |= (place >> level & 1) << (3 * level + axis);
    }
    return static_cast<uint16_t>(cell);
}

// The indices of the points, sorted by cell.
std::vector<uint32_t> SortByCell(const std::vector<QelVector3>& gridPoints) {
    std::vector<uint16_t> cells(gridPoints.size());
    std::vector<uint32_t> firstOfCell(kSortCells + 1);
    for (size_t i = 0; i < gridPoints.size(); ++i) {
        cells[i] = SortCell(gridPoints[i]);
        ++firstOfCell[cells[i] + 1];
    }
    std::partial_sum(firstOfCell.begin(), firstOfCell.end(), firstOfCell.begin());
    std::vector<uint32_t> sorted(gridPoints.size());
    for (uint32_t i = 0; i < gridPoints.size(); ++i)
        sorted[firstOfCell[cells[i]]++] = i;
    return sorted;
}

} // namespace

bool QelLooseMeshVertexOctree::BuildFromVertices(std::span<const QelVector3> vertices,
                                                 uint32_t maxLevel, const QelMatrix* transform) {
    fVertices = vertices;
    fTransform = QelSSEMatrix::Identity();
    if (transform) fTransform = *transform;
    if (!InitFromFrame(FrameForVertices(maxLevel))) return false;

    // Adding neighbours one after the other keeps their part of the tree in the cache.
    std::vector<QelVector3> gridPoints;
    gridPoints.reserve(vertices.size());
    for (const QelVector3& vertex : vertices)
        gridPoints.push_back(PointToGrid(Transformed(vertex)));
    for (uint32_t i : SortByCell(gridPoints))
        if (IsFinite(gridPoints[i]) && !Insert(i, gridPoints[i], {0, 0, 0})) return false;
    return true;
}

// A cube around all vertices, slightly enlarged so that none is on its faces.
GRZ::QelGridFrame3D QelLooseMeshVertexOctree::FrameForVertices(uint32_t maxLevel) const {
    constexpr float kMargin = 1.1f;
    constexpr float kLeastExtent = 1e-30f, kMostExtent = 1e37f; // whose reciprocals are finite
    constexpr float kMax = std::numeric_limits<float>::max();
    QelVector3 min = {kMax, kMax, kMax}, max = {-kMax, -kMax, -kMax};
    for (const QelVector3& vertex : fVertices) {
        const QelVector3 point = Transformed(vertex);
        if (!IsFinite(point)) continue;
        for (int axis = 0; axis < 3; ++axis) {
            min[axis] = std::min(min[axis], point[axis]);
            max[axis] = std::max(max[axis], point[axis]);
        }
    }

    float extent = kLeastExtent;
    QelVector3 centre;
    for (int axis = 0; axis < 3; ++axis) {
        extent = std::max(extent, kMargin * (max[axis] - min[axis]));
        centre[axis] = min[axis] / 2 + max[axis] / 2;
    }
    extent = std::min(extent, kMostExtent);

    GRZ::QelGridFrame3D frame;
    frame.SetFrame({extent, extent, extent}, centre, maxLevel, {1, 1, 1});
    frame.SetBorder({0, 0, 0});
    return frame;
}

QelVector3 QelLooseMeshVertexOctree::Transformed(const QelVector3& vertex) const {
    const float4 result = fTransform * float4(vertex.x, vertex.y, vertex.z, 1);
    return {result.x, result.y, result.z};
}

float QelLooseMeshVertexOctree::VertexDistance2(uint32_t vertex, const QelVector3& point) const {
    const QelVector3 difference = Transformed(fVertices[vertex]) - point;
    return Dot(difference, difference);
}
