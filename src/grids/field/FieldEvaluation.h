// The field of an adaptive 3D grid as a continuous function: one value per node, including inner
// nodes, interpolated between the centres of the cells.
//
// Values are arrays indexed by node id. Nothing here writes or allocates, so any number of threads
// may read at once.
#pragma once

#include "grids/field/CellStencils.h"

namespace GRZ {

// The value of a field that was never set, and of an invalid position.
constexpr float kUnsetFieldValue = 1e10f;

// Two ways to the same value: twenty stencil tables that are rotated as needed, or one per code.
enum class StencilLookup { kByClass, kByCode };

// A point relative to a node's centre, in units of the node's size.
struct FieldPoint {
    TreeNodeId node;
    QelVector3 offset;
};

// The leaf below the point, and the point relative to it. Points outside the root grid and its
// border ring are moved to the nearest place inside.
FieldPoint LocateLeafAtOffset(const TreeArray3D& grid, FieldPoint at);

// At a point in the cell of a leaf.
float EvaluateFieldAtLeaf(const TreeArray3D& grid, const float* values, const FieldPoint& at,
                          StencilLookup lookup = StencilLookup::kByClass);
// At any point of any node's frame.
float EvaluateFieldAtOffset(const TreeArray3D& grid, const float* values, const FieldPoint& at,
                            StencilLookup lookup = StencilLookup::kByClass);
// The centre of root cell (i, j, k) is (i, j, k).
float EvaluateFieldAtGridPoint(const TreeArray3D& grid, const float* values, QelVector3 point,
                               StencilLookup lookup = StencilLookup::kByClass);

// How much the field grows over one cell of the node's size in that direction (see FaceNeighbour).
// 0 without a neighbour.
float FieldDifference(const TreeArray3D& grid, const float* values, TreeNodeId node,
                      uint32_t direction);

// The mean of the four children on one face of a subdivided node.
float MeanOnFace(const TreeArray3D& grid, const float* values, TreeNodeId node, uint32_t direction);

} // namespace GRZ
