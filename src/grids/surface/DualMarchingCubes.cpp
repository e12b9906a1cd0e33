#include "grids/surface/DualMarchingCubes.h"

#include <algorithm>
#include <cmath>

#include "grids/field/FieldBorder.h"
#include "grids/surface/CubeCases.h"
#include "grids/surface/DualCubes.h"

namespace GRZ {

DualMarchingCubes::DualMarchingCubes(QelGrid3D* grid, float* values, SurfaceEdge edge,
                                     const QelVector3& origin, const QelVector3& scale)
    : fGrid(grid), fValues(values) {
    if (edge == SurfaceEdge::kClosedConstant) ExtendFieldBorderConstant(*grid, values);
    if (edge == SurfaceEdge::kClosedLinear) ExtendFieldBorderLinear(*grid, values);

    const uint32_t nodes = grid->GetPoolManager()->GetNodeCapacity();
    fCentres.resize(nodes);
    fVertexRuns.resize(nodes);
    ForEachLeaf([&](TreeNodeId leaf, const QelVector3& centre, float size) {
        TreeFlags& flags = fGrid->FlagsRef(leaf);
        const bool active =
            edge == SurfaceEdge::kOpen ? !flags.outside : TouchesInterior(centre, size);
        flags.activeCorner = flags.cubeOrigin = active;
        for (int axis = 0; axis < 3; ++axis)
            fCentres[leaf][axis] = origin[axis] + centre[axis] * scale[axis];
    });
}

template <typename Visit>
void DualMarchingCubes::ForEachLeaf(const Visit& visit) const {
    const RootGridRecord root = fGrid->GetRootGrid();
    const auto begin = [&root](int axis) { return -int32_t(root.border[axis]); };
    const auto end = [&root](int axis) {
        return int32_t(root.rootCells[axis] + root.border[axis]);
    };
    for (int32_t z = begin(2); z < end(2); ++z)
        for (int32_t y = begin(1); y < end(1); ++y)
            for (int32_t x = begin(0); x < end(0); ++x)
                VisitLeavesBelow(root.RootCellId(x, y, z), {float(x), float(y), float(z)}, 1,
                                 visit);
}

template <typename Visit>
void DualMarchingCubes::VisitLeavesBelow(TreeNodeId node, const QelVector3& centre, float size,
                                         const Visit& visit) const {
    if (fGrid->IsLeaf(node)) {
        visit(node, centre, size);
        return;
    }
    for (uint32_t k = 0; k < 8; ++k) {
        QelVector3 child = centre;
        for (int axis = 0; axis < 3; ++axis)
            child[axis] += (k >> axis & 1 ? size : -size) / 4;
        VisitLeavesBelow(fGrid->ChildOf(node, k), child, size / 2, visit);
    }
}

// Whether a leaf lies in the interior, or outside with a face on the interior's. Root cells have
// size 1 and whole numbers as centres.
bool DualMarchingCubes::TouchesInterior(const QelVector3& centre, float size) const {
    const CellCounts& cells = fGrid->GetRootGrid().rootCells;
    int touching = 0, within = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const float low = -0.5f, high = float(cells[axis]) - 0.5f;
        within += centre[axis] > low && centre[axis] < high;
        touching += centre[axis] + size / 2 >= low && centre[axis] - size / 2 <= high;
    }
    return touching == 3 && within >= 2;
}

void DualMarchingCubes::Extract(float isoValue, IndexedSurface* surface) {
    ForEachLeaf([&](TreeNodeId leaf, const QelVector3&, float) {
        fVertexRuns[leaf] = {};
        if (IsActive(leaf)) MakeVertices(leaf, isoValue, surface);
    });
    ForEachLeaf([&](TreeNodeId leaf, const QelVector3&, float) {
        if (!fGrid->FlagsRef(leaf).cubeOrigin) return;
        for (const DualCube& cube : CollectLeafDualCubes(*fGrid, leaf))
            MakeTriangles(cube, isoValue, surface);
    });
}

bool DualMarchingCubes::Crosses(TreeNodeId a, TreeNodeId b, float isoValue) const {
    return (fValues[a] - isoValue) * (fValues[b] - isoValue) <= 0;
}

QelVector3 DualMarchingCubes::Crossing(TreeNodeId lower, TreeNodeId upper, float isoValue) const {
    const float a = std::fabs(fValues[lower] - isoValue), b = std::fabs(fValues[upper] - isoValue);
    const float share = a + b > 0 ? std::min(a / (b + a), 1.0f) : 0.5f;
    QelVector3 place;
    for (int axis = 0; axis < 3; ++axis)
        place[axis] = share * fCentres[upper][axis] + (1 - share) * fCentres[lower][axis];
    return place;
}

void DualMarchingCubes::MakeVertices(TreeNodeId leaf, float isoValue, IndexedSurface* surface) {
    const size_t first = surface->vertices.size();
    const auto addVertex = [&](TreeNodeId upper) {
        if (IsActive(upper) && Crosses(leaf, upper, isoValue))
            surface->vertices.push_back(Crossing(leaf, upper, isoValue));
    };
    for (uint32_t axis = 0; axis < 3; ++axis) {
        const TreeNodeId next = fGrid->FaceNeighbour(leaf, 2 * axis + 1);
        if (next == kNoNode) continue;
        if (fGrid->IsLeaf(next)) {
            addVertex(next);
            continue;
        }
        for (uint32_t child = 0; child < 8; ++child)
            if (!(child >> axis & 1) && fGrid->IsLeaf(fGrid->ChildOf(next, child)))
                addVertex(fGrid->ChildOf(next, child));
    }
    fVertexRuns[leaf] = {uint32_t(first), uint32_t(surface->vertices.size() - first)};
}

int64_t DualMarchingCubes::FindVertex(TreeNodeId lower, TreeNodeId upper, float isoValue,
                                      const IndexedSurface& surface) const {
    constexpr float kSamePlace = 1e-5f;
    if (!Crosses(lower, upper, isoValue)) return -1;
    const QelVector3 place = Crossing(lower, upper, isoValue);
    const VertexRun& run = fVertexRuns[lower];
    for (uint32_t i = run.first; i < run.first + run.count; ++i) {
        const QelVector3& vertex = surface.vertices[i];
        if (std::fabs(vertex.x - place.x) < kSamePlace &&
            std::fabs(vertex.y - place.y) < kSamePlace &&
            std::fabs(vertex.z - place.z) < kSamePlace)
            return i;
    }
    return -1;
}

void DualMarchingCubes::MakeTriangles(const DualCube& cube, float isoValue,
                                      IndexedSurface* surface) const {
    if (!std::all_of(cube.begin(), cube.end(), [this](TreeNodeId n) { return IsActive(n); }))
        return;
    const CubeCases& cases = CubeCases::Get();
    uint32_t below = 0;
    for (int c = 0; c < 8; ++c)
        below |= uint32_t(fValues[cube[CubeCases::kCornerOrder[c]]] < isoValue) << c;

    std::array<int64_t, 12> vertices;
    for (int edge = 0; edge < 12; ++edge) {
        const CubeEdge& ends = CubeCases::kEdges[size_t(edge)];
        vertices[size_t(edge)] =
            cases.crossedEdges[below] >> edge & 1
                ? FindVertex(cube[ends.lower], cube[ends.upper], isoValue, *surface)
                : -1;
    }
    const std::array<int8_t, 16>& edges = cases.triangles[below];
    for (size_t i = 0; edges[i] >= 0; i += 3) {
        const int64_t a = vertices[size_t(edges[i])], b = vertices[size_t(edges[i + 1])],
                      c = vertices[size_t(edges[i + 2])];
        // A leaf that stands at several corners makes triangles without area.
        if (a < 0 || b < 0 || c < 0 || a == b || b == c || c == a) continue;
        for (const int64_t vertex : {a, b, c})
            surface->triangles.push_back(uint32_t(vertex));
    }
}

} // namespace GRZ
