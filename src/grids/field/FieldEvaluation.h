// The field of an adaptive 3D grid as a continuous function: one value at each node, inner nodes
// included, read between the centres of the cells.
//
// Values are arrays indexed by node id. Nothing here writes or allocates, so that any number of
// threads may read at once.
#pragma once

#include "grids/field/CellStencils.h"

namespace GRZ {

// What a field holds where nobody has set it, and what is read at a place that isn't one.
constexpr float kUnsetFieldValue = 1e10f;

// Two ways to the same value: with twenty stencil tables that are turned as needed, or with one for
// each code.
enum class StencilLookup { kByClass, kByCode };

// A point of a node's frame counts from the node's centre, in sizes of the node.
struct FieldPoint {
    TreeNodeId node;
    QelVector3 offset;
};

// The leaf below the point, and the point in its frame. Points outside the root grid, border ring
// included, count as the nearest place inside.
FieldPoint LocateLeafAtOffset(const TreeArray3D& grid, FieldPoint at);

// At a point in the cell of a leaf.
float EvaluateFieldAtLeaf(const TreeArray3D& grid, const float* values, const FieldPoint& at,
                          StencilLookup lookup = StencilLookup::kByClass);
// At any point of any node's frame.
float EvaluateFieldAtOffset(const TreeArray3D& grid, const float* values, const FieldPoint& at,
                            StencilLookup lookup = StencilLookup::kByClass);
// Where the centre of root cell (i, j, k) is (i, j, k).
float EvaluateFieldAtGridPoint(const TreeArray3D& grid, const float* values, QelVector3 point,
                               StencilLookup lookup = StencilLookup::kByClass);

// By how much the field grows over one cell of the node's size, on the side of the direction (see
// FaceNeighbour). 0 without a neighbour there.
float FieldDifference(const TreeArray3D& grid, const float* values, TreeNodeId node,
                      uint32_t direction);

// The mean of the four children on one face of a subdivided node.
float MeanOnFace(const TreeArray3D& grid, const float* values, TreeNodeId node, uint32_t direction);

} // namespace GRZ
