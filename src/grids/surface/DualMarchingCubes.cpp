/*
 * Turns values at the leaves of an octree grid into an indexed triangle mesh. The constructor can
 * extend the values over the border and marks the leaves that take part. Extract() passes over
 * root cells far from the surface, then works in two passes: MakeVertices() puts vertices between
 * neighbouring leaves, and MakeTriangles() joins them cube by cube. The order matters, as a cube
 * uses vertices of several leaves, which FindVertex() looks up by their pair of leaves. fSegments
 * and fFirstSegments carry these pairs from one pass to the other and are rebuilt on each call.
 */
#include "grids/surface/DualMarchingCubes.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "grids/field/FieldBorder.h"
#include "grids/surface/CubeCases.h"
#include "grids/surface/DualCubes.h"

namespace GRZ {

// The stride counts floats and is at least 3. With stride 4, every fourth float stays 0.
std::vector<float> IndexedSurface::CopyVertices(int stride) const {
    std::vector<float> copy(vertices.size() * size_t(std::max(stride, 3)));
    auto out = copy.begin();
    for (const QelVector3& vertex : vertices) {
        std::copy_n(&vertex.x, 3, out);
        out += std::max(stride, 3);
    }
    return copy;
}

DualMarchingCubes::DualMarchingCubes(QelGrid3D* grid, float* values, SurfaceEdge edge,
                                     const QelVector3& origin, const QelVector3& scale)
    : fGrid(grid), fValues(values), fOrigin(origin), fScale(scale) {
    if (edge == SurfaceEdge::kClosedConstant) ExtendFieldBorderConstant(*grid, values);
    if (edge == SurfaceEdge::kClosedLinear) ExtendFieldBorderLinear(*grid, values);

    ForEachLeaf([&](TreeNodeId leaf) {
        TreeFlags& flags = fGrid->FlagsRef(leaf);
        // With a closed edge, leaves outside that share a face with the interior take part too.
        const bool active = !flags.outside || (edge != SurfaceEdge::kOpen && TouchesInterior(leaf));
        flags.activeCorner = flags.cubeOrigin = active;
    });
}

template <typename Visit>
void DualMarchingCubes::ForEachLeaf(const Visit& visit) const {
    const RootGridRecord& root = fGrid->GetRootGrid();
    for (TreeNodeId cell = root.firstId; cell < root.firstId + root.totalCount; ++cell)
        VisitLeavesBelow(cell, visit);
}

template <typename Visit>
void DualMarchingCubes::VisitLeavesBelow(TreeNodeId node, const Visit& visit) const {
    if (fGrid->IsLeaf(node)) {
        visit(node);
        return;
    }
    for (uint32_t k = 0; k < 8; ++k)
        VisitLeavesBelow(fGrid->ChildOf(node, k), visit);
}

// Root cells have size 1, with their centres at whole numbers.
QelVector3 DualMarchingCubes::CentreOf(TreeNodeId leaf) const {
    // Climbs to the root cell and halves the offset at each step. The upper child of a lower child
    // on x gets 0.25, then (0.25 - 0.5) / 2 = -0.125.
    QelVector3 centre = {0, 0, 0};
    for (; !fGrid->IsRoot(leaf); leaf = fGrid->ParentOf(leaf))
        for (int axis = 0; axis < 3; ++axis)
            centre[axis] =
                (centre[axis] + (TreeArray3D::OctantOf(leaf) >> axis & 1 ? 0.5f : -0.5f)) / 2;
    const std::array<int32_t, 3> cell = fGrid->GetRootGrid().RootCellCoords(leaf);
    for (int axis = 0; axis < 3; ++axis)
        centre[axis] += float(cell[axis]);
    return centre;
}

// Whether a leaf outside shares a face with the interior.
bool DualMarchingCubes::TouchesInterior(TreeNodeId leaf) const {
    const CellCounts& cells = fGrid->GetRootGrid().rootCells;
    const QelVector3 centre = CentreOf(leaf);
    const float half = std::ldexp(0.5f, -int(fGrid->LevelOf(leaf)));
    int touching = 0, within = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const float low = -0.5f, high = float(cells[axis]) - 0.5f;
        within += centre[axis] > low && centre[axis] < high;
        touching += centre[axis] + half >= low && centre[axis] - half <= high;
    }
    // Reaching the interior on all axes isn't enough, as leaves at its edges and corners do so
    // too. With 4 x 4 x 4 cells, an undivided cell at (-1, 2, 2) passes, while one at (-1, -1, 2)
    // is within on one axis only.
    return touching == 3 && within >= 2;
}

// Appends to the surface without clearing it; the triangles' indices count from its very first
// vertex.
void DualMarchingCubes::Extract(float isoValue, IndexedSurface* surface) {
    fSegments.clear();
    fFirstSegments.assign(fGrid->GetPoolManager()->GetNodeCapacity(), 0);
    std::vector<TreeNodeId> owners;
    const std::vector<uint8_t> far = FindCellsFarFromSurface(isoValue);
    const TreeNodeId firstCell = fGrid->GetRootGrid().firstId;
    for (size_t cell = 0; cell < far.size(); ++cell) {
        if (far[cell]) continue;
        VisitLeavesBelow(firstCell + TreeNodeId(cell), [&](TreeNodeId leaf) {
            if (!IsActive(leaf)) return;
            MakeVertices(leaf, isoValue, surface);
            if (fGrid->FlagsRef(leaf).cubeOrigin) owners.push_back(leaf);
        });
    }
    for (const TreeNodeId leaf : owners)
        for (const DualCube& cube : CollectLeafDualCubes(*fGrid, leaf))
            MakeTriangles(cube, isoValue, surface);
}

// The undivided root cells that lie on one side of the surface with all that their cubes reach.
// Most do, so this is a plain run over arrays. At the upper end of a row it looks at other cells as
// well, and the last cells of the grid count as near.
std::vector<uint8_t> DualMarchingCubes::FindCellsFarFromSurface(float isoValue) const {
    const RootGridRecord& root = fGrid->GetRootGrid();
    std::vector<uint8_t> sides(root.totalCount), joined(root.totalCount);
    const float* values = fValues + root.firstId;
    // Bit 0 stands for above and bit 1 for below. A value equal to isoValue, or a divided cell,
    // gets 0 and so counts as near.
    for (uint32_t cell = 0; cell < root.totalCount; ++cell)
        sides[cell] = fGrid->IsLeaf(root.firstId + cell)
                          ? uint8_t((values[cell] > isoValue) | (values[cell] < isoValue) << 1)
                          : 0;
    // Each pass combines a cell with the one a step ahead, so after three a cell has met all eight
    // of its upper cube. Only a common side survives: 1, 1, 2 in a row become 1, 0, 0.
    for (const uint32_t step : {1u, root.rowStride, root.sliceStride}) {
        const size_t count = sides.size() - std::min<size_t>(step, sides.size());
        std::transform(sides.begin(), sides.begin() + ptrdiff_t(count),
                       sides.end() - ptrdiff_t(count), joined.begin(), std::bit_and<uint8_t>());
        std::fill(joined.begin() + ptrdiff_t(count), joined.end(), 0);
        sides.swap(joined);
    }
    return sides;
}

QelVector3 DualMarchingCubes::Crossing(TreeNodeId lower, TreeNodeId upper, float isoValue) const {
    const float a = std::fabs(fValues[lower] - isoValue), b = std::fabs(fValues[upper] - isoValue);
    // Values of -1 and 3 around 0 give 1 / (3 + 1) = 0.25, a quarter of the way from lower to
    // upper.
    float share = a / (b + a);
    if (std::isnan(share)) share = 0.5f; // both at the value, or infinitely far from it
    const QelVector3 from = CentreOf(lower), to = CentreOf(upper);
    QelVector3 place;
    for (int axis = 0; axis < 3; ++axis)
        place[axis] = share * (fOrigin[axis] + to[axis] * fScale[axis]) +
                      (1 - share) * (fOrigin[axis] + from[axis] * fScale[axis]);
    return place;
}

void DualMarchingCubes::MakeVertices(TreeNodeId leaf, float isoValue, IndexedSurface* surface) {
    constexpr float kSamePlace = 1e-5f;
    const size_t first = surface->vertices.size();
    fFirstSegments[leaf] = uint32_t(fSegments.size());
    const auto addVertex = [&](TreeNodeId upper) {
        // A product of 0 counts, because MakeTriangles() takes a value equal to isoValue as above,
        // and the edge to a lower value then needs a vertex. A product that isn't a number makes
        // none.
        if (!IsActive(upper) || !((fValues[leaf] - isoValue) * (fValues[upper] - isoValue) <= 0))
            return;
        const QelVector3 place = Crossing(leaf, upper, isoValue);
        surface->vertices.push_back(place);
        // Looks only through this leaf's vertices and stops at the new one at the latest. Segments
        // that meet in one place share an index, by which MakeTriangles() drops flat triangles.
        size_t same = first;
        while (same + 1 < surface->vertices.size() &&
               !(std::fabs(surface->vertices[same].x - place.x) < kSamePlace &&
                 std::fabs(surface->vertices[same].y - place.y) < kSamePlace &&
                 std::fabs(surface->vertices[same].z - place.z) < kSamePlace))
            ++same;
        fSegments.push_back({leaf, upper, uint32_t(same)});
    };
    for (uint32_t axis = 0; axis < 3; ++axis) {
        // Looking only across upper faces makes each pair once, with the lower leaf first, as
        // FindVertex() expects.
        const TreeNodeId next = fGrid->FaceNeighbour(leaf, 2 * axis + 1);
        if (next == kNoNode) continue;
        if (fGrid->IsLeaf(next)) {
            addVertex(next);
            continue;
        }
        // Only the four children on the shared face are neighbours: those with the axis bit clear,
        // such as 0, 1, 4 and 5 for y.
        for (uint32_t child = 0; child < 8; ++child)
            if (!(child >> axis & 1) && fGrid->IsLeaf(fGrid->ChildOf(next, child)))
                addVertex(fGrid->ChildOf(next, child));
    }
}

int64_t DualMarchingCubes::FindVertex(TreeNodeId lower, TreeNodeId upper) const {
    // The segments of a leaf are in a row. For a leaf without them the start is at another leaf's
    // segment or at the end, so comparing `lower` leads to -1.
    for (size_t i = fFirstSegments[lower]; i < fSegments.size() && fSegments[i].lower == lower; ++i)
        if (fSegments[i].upper == upper) return fSegments[i].vertex;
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
    if (!cases.crossedEdges[below]) return;

    std::array<int64_t, 12> vertices;
    for (int edge = 0; edge < 12; ++edge) {
        const CubeEdge& ends = CubeCases::kEdges[size_t(edge)];
        vertices[size_t(edge)] = cases.crossedEdges[below] >> edge & 1
                                     ? FindVertex(cube[ends.lower], cube[ends.upper])
                                     : -1;
    }
    const std::array<int8_t, 16>& edges = cases.triangles[below];
    for (size_t i = 0; edges[i] >= 0; i += 3) {
        const int64_t a = vertices[size_t(edges[i])], b = vertices[size_t(edges[i + 1])],
                      c = vertices[size_t(edges[i + 2])];
        // A leaf at several corners gives triangles without area.
        if (a < 0 || b < 0 || c < 0 || a == b || b == c || c == a) continue;
        // The order carries the winding of the table and has to stay.
        for (const int64_t vertex : {a, b, c})
            surface->triangles.push_back(uint32_t(vertex));
    }
}

} // namespace GRZ
