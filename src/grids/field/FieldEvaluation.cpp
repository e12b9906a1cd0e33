/*
 * Reads a field at a point by finding the leaf below it and blending the values around that leaf.
 * LocateLeafAtOffset finds the leaf; EvaluateFieldAtLeaf then gets the eight nodes of the
 * surrounding dual cell and blends their values directly or, where some are subdivided, through a
 * stencil table in Blend. EvaluateFieldAtGridPoint first tries eight root cells and needs neither
 * step if they are all leaves. FieldDifference compares a node with its neighbour and falls back
 * on the evaluation when that is coarser. Corners, children and octants are numbered alike: x is
 * bit 0, y bit 1, z bit 2.
 */
#include "grids/field/FieldEvaluation.h"

#include <algorithm>
#include <cmath>

namespace GRZ {

namespace {

// Blended along x, then y, then z.
float Trilinear(const float (&v)[8], const QelVector3& t) {
    const auto mix = [](float a, float b, float s) { return (1 - s) * a + s * b; };
    return mix(mix(mix(v[0], v[1], t.x), mix(v[2], v[3], t.x), t.y),
               mix(mix(v[4], v[5], t.x), mix(v[6], v[7], t.x), t.y), t.z);
}

// The boxes of an axis by SplitMode: start and inverse length.
struct Box {
    float start, scale;
};
constexpr Box kBoxes[4][3] = {{{0, 1}, {}, {}},
                              {{0, 4}, {0.25f, 4 / 3.0f}, {}},
                              {{0, 4 / 3.0f}, {0.75f, 4}, {}},
                              {{0, 4}, {0.25f, 2}, {0.75f, 4}}};

// Counts the cuts at or below p, so p = 0.8 is in box 2 with both cuts, but in box 1 with only the
// upper one.
int BoxIndex(SplitMode mode, float p) {
    return (p >= 0.25f && mode & 1) + (p >= 0.75f && mode & 2);
}

// `corners` renames the cells and children in the table's stencils. `leaf` contains the point; its
// value is used at the end of the grid, where there are no stencils.
template <bool kRenamed>
float Blend(const TreeArray3D& grid, const float* values, TreeNodeId leaf,
            const TreeNodeId (&ids)[8], const CellStencilTable& table, const QelVector3& point,
            const uint8_t* corners) {
    int first = 0;
    QelVector3 inside;
    for (int axis = 0; axis < 3; ++axis) {
        const int box = BoxIndex(table.splits[axis], point[axis]);
        const Box& place = kBoxes[table.splits[axis]][box];
        inside[axis] = (point[axis] - place.start) * place.scale;
        // The box numbers are base 4 digits with x highest: boxes 1, 0, 2 give 18.
        first = 4 * first + box;
    }
    float blended[8];
    for (int q = 0; q < 8; ++q) {
        // The box corners form a 4 x 4 x 4 lattice, so the far corner is 16 entries on in x, 4 in
        // y and 1 in z. In q, x is the lowest bit instead, as Trilinear expects: from 18, q = 1
        // reads entry 34.
        const CellStencil& stencil =
            *table.stencils[first + 16 * (q & 1) + 4 * (q >> 1 & 1) + (q >> 2)];
        float sum = stencil.count ? 0 : values[leaf];
        for (int term = 0; term < stencil.count; ++term) {
            const uint8_t entry = stencil.entries[term];
            const TreeNodeId node = kRenamed ? grid.StencilEntryIdMapped(entry, ids, corners)
                                             : grid.StencilEntryId(entry, ids);
            sum += stencil.weights[term] * values[node];
        }
        blended[q] = sum;
    }
    return Trilinear(blended, inside);
}

bool IsPlace(const QelVector3& p) {
    return !std::isnan(p.x) && !std::isnan(p.y) && !std::isnan(p.z);
}

// Moves a coordinate into the existing cells, and to within half a cell of a centre.
void ClampToCells(int32_t* cell, float* offset, int32_t first, int32_t last) {
    // The overshoot goes into the offset before that is limited: with last = 7, cell 8 at -0.2
    // becomes cell 7 at 0.8, then 0.5, which is its outer face.
    const int32_t inside = std::clamp(*cell, first, last);
    *offset = std::clamp(*offset + float(*cell - inside), -0.5f, 0.5f);
    *cell = inside;
}

// Beyond the centres of the outermost leaves the field stays constant.
void ClampToCentres(const TreeArray3D& grid, FieldPoint* at) {
    for (uint32_t axis = 0; axis < 3; ++axis) {
        float& offset = at->offset[int(axis)];
        // Only axes without a neighbour on the point's side change, so the field still varies
        // along the edge of the grid.
        if (grid.FaceNeighbour(at->node, 2 * axis + (offset > 0)) == kNoNode) offset = 0;
    }
}

} // namespace

FieldPoint LocateLeafAtOffset(const TreeArray3D& grid, FieldPoint at) {
    const auto isInside = [&at] {
        return std::max({std::fabs(at.offset.x), std::fabs(at.offset.y), std::fabs(at.offset.z)}) <=
               0.5f;
    };
    while (!isInside() && !grid.IsRoot(at.node)) {
        for (int axis = 0; axis < 3; ++axis) {
            const bool upper = grid.OctantOf(at.node) >> axis & 1;
            // An upper child's centre is a quarter of the parent's size above the parent's centre.
            // An offset of 0.7 becomes (0.7 + 0.5) / 2 = 0.6 from an upper child, still outside,
            // but 0.1 from a lower one, which ends the climb.
            at.offset[axis] = (at.offset[axis] + (upper ? 0.5f : -0.5f)) * 0.5f;
        }
        at.node = grid.ParentOf(at.node);
    }
    if (!isInside()) {
        const RootGridRecord& root = grid.GetRootGrid();
        std::array<int32_t, 3> cell = root.RootCellCoords(at.node);
        for (int axis = 0; axis < 3; ++axis) {
            // Limits the offset to the width of the grid, which also takes care of NaN.
            const float width = float(root.totalCells[axis]);
            const float offset = std::fmax(std::fmin(at.offset[axis], width), -width);
            // An offset of 1.7 is two cells on, at -0.3. The limit above keeps the conversion to
            // int32_t in range, even for infinite offsets.
            const float steps = std::floor(offset + 0.5f);
            at.offset[axis] = offset - steps;
            cell[axis] += int32_t(steps);
            ClampToCells(&cell[axis], &at.offset[axis], -int32_t(root.border[axis]),
                         int32_t(root.rootCells[axis] + root.border[axis]) - 1);
        }
        at.node = root.RootCellId(cell[0], cell[1], cell[2]);
    }
    while (!grid.IsLeaf(at.node)) {
        uint32_t octant = 0;
        for (int axis = 0; axis < 3; ++axis) {
            const bool upper = at.offset[axis] >= 0;
            octant |= uint32_t(upper) << axis;
            // The inverse of the climb: 0.3 is in the upper child, at 2 * 0.3 - 0.5 = 0.1. An
            // offset within half a cell stays so at each level.
            at.offset[axis] = 2 * at.offset[axis] + (upper ? -0.5f : 0.5f);
        }
        at.node = grid.ChildOf(at.node, octant);
    }
    return at;
}

float EvaluateFieldAtLeaf(const TreeArray3D& grid, const float* values, const FieldPoint& at,
                          StencilLookup lookup) {
    TreeNodeId ids[8];
    QelVector3 point = at.offset;
    // The offset from the leaf's centre becomes a place between the eight centres. Where no bit of
    // the code is set, none of the eight is subdivided and their values are enough.
    const uint8_t code = uint8_t(grid.DualCellNeighbourhood(at.node, ids, &point));
    if (code == 0) {
        float corners[8];
        for (int k = 0; k < 8; ++k)
            corners[k] = values[ids[k]];
        return Trilinear(corners, point);
    }
    const CellStencils& stencils = CellStencils::Get();
    if (lookup == StencilLookup::kByCode)
        return Blend<false>(grid, values, at.node, ids, stencils.TableOf(code), point, nullptr);
    const CellStencils::Class& cell = stencils.ClassOf(code);
    // Point and cells have to be renamed together: ToCanonical takes the point into the frame of
    // the shared table, and the corners lead the table's entries back to this cell's ids.
    return Blend<true>(grid, values, at.node, ids, stencils.TableOf(cell.canonicalCode),
                       cell.ToCanonical(point), cell.corners.data());
}

float EvaluateFieldAtOffset(const TreeArray3D& grid, const float* values, const FieldPoint& at,
                            StencilLookup lookup) {
    if (!IsPlace(at.offset)) return kUnsetFieldValue;
    return EvaluateFieldAtLeaf(grid, values, LocateLeafAtOffset(grid, at), lookup);
}

float EvaluateFieldAtGridPoint(const TreeArray3D& grid, const float* values, QelVector3 point,
                               StencilLookup lookup) {
    if (!IsPlace(point) || !grid.HasRootGrid()) return kUnsetFieldValue;
    const RootGridRecord& root = grid.GetRootGrid();
    std::array<int32_t, 3> cell, last;
    bool betweenCells = true; // not in the outer half of the outermost cells
    for (int axis = 0; axis < 3; ++axis) {
        const int32_t first = -int32_t(root.border[axis]);
        last[axis] = int32_t(root.rootCells[axis] + root.border[axis]) - 1;
        // Limited before floor(), so that huge and infinite points still convert to int32_t.
        const float inside = std::clamp(point[axis], float(first) - 0.5f, float(last[axis]) + 0.5f);
        cell[axis] = int32_t(std::floor(inside));
        point[axis] = inside - float(cell[axis]);
        // The cell and the next one must both exist on each axis, since the ids below are formed
        // from strides alone.
        betweenCells &= cell[axis] >= first && cell[axis] < last[axis];
    }
    if (betweenCells) {
        const TreeNodeId id = root.RootCellId(cell[0], cell[1], cell[2]);
        float corners[8];
        bool leaves = true;
        for (uint32_t k = 0; k < 8; ++k) {
            const TreeNodeId corner =
                id + (k & 1) + (k >> 1 & 1) * root.rowStride + (k >> 2) * root.sliceStride;
            leaves &= grid.IsLeaf(corner);
            corners[k] = values[corner];
        }
        if (leaves) return Trilinear(corners, point);
    }
    for (int axis = 0; axis < 3; ++axis) {
        // Changes to the nearest centre: 2.7 was cell 2 at 0.7 and becomes cell 3 at -0.3. At the
        // lower end, cell first - 1 at 0.5 is left to ClampToCells, which makes it cell first at
        // -0.5.
        if (point[axis] > 0.5f) {
            point[axis] -= 1;
            ++cell[axis];
        }
        ClampToCells(&cell[axis], &point[axis], -int32_t(root.border[axis]), last[axis]);
    }
    FieldPoint at = LocateLeafAtOffset(grid, {root.RootCellId(cell[0], cell[1], cell[2]), point});
    if (!betweenCells) ClampToCentres(grid, &at);
    return EvaluateFieldAtLeaf(grid, values, at, lookup);
}

// The node must have children. Those that are subdivided themselves count with their own value, so
// this goes down one level only. Direction 1 averages children 1, 3, 5 and 7.
float MeanOnFace(const TreeArray3D& grid, const float* values, TreeNodeId node,
                 uint32_t direction) {
    const uint32_t axis = direction / 2, side = direction % 2;
    float sum = 0;
    for (uint32_t child = 0; child < 8; ++child)
        if ((child >> axis & 1) == side) sum += values[grid.ChildOf(node, child)];
    return sum * 0.25f;
}

float FieldDifference(const TreeArray3D& grid, const float* values, TreeNodeId node,
                      uint32_t direction) {
    if (direction > 5) return 0;
    const TreeNodeId neighbour = grid.FaceNeighbour(node, direction);
    if (neighbour == kNoNode) return 0;
    // Makes the result the growth towards larger coordinates on either side: a node of 5 with a
    // lower neighbour of 3 gives -(3 - 5) = 2. LinearValue in FieldBorder.cpp relies on this sign.
    const float sign = direction % 2 ? 1.0f : -1.0f;
    // The centres of the children on the near face are three quarters of a cell away.
    if (!grid.IsLeaf(neighbour))
        return sign * (MeanOnFace(grid, values, neighbour, direction ^ 1) - values[node]) / 0.75f;
    if (grid.LevelOf(neighbour) == grid.LevelOf(node))
        return sign * (values[neighbour] - values[node]);
    // The centre of a coarser neighbour is not one cell away, so the field is evaluated where a
    // neighbour of equal size would have its centre.
    QelVector3 step = {0, 0, 0};
    step[int(direction / 2)] = sign;
    return sign * (EvaluateFieldAtOffset(grid, values, {node, step}) - values[node]);
}

} // namespace GRZ
