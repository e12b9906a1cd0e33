/*
 * Keeps a value and two tag bytes per node in pools that share the tree's node ids, and fills,
 * samples, copies and coarsens them. Refinement passes data down through InitChildValues() or
 * SpreadToChildren(). Coarsening passes it up: Coarsen() asks CanCoarsen(), averages the children
 * and lists the node, but the tree itself stays as it is until the caller removes the children.
 */
#include "grids/QelGrid3DGeom.h"

using GRZ::kNoNode;
using GRZ::TreeNodeId;

QelGrid3DGeom::QelGrid3DGeom() {
    GetPoolManager()->AddPool(&fValues);
    for (GRZ::TreeDataPool<uint8_t, 8>& tags : fTags)
        GetPoolManager()->AddPool(&tags);
}

float QelGrid3DGeom::ValueAt(const QelVector3& p) const {
    // Moves the origin to the centre of interior root cell (0, 0, 0): the point (0.5, 0.5, 0.5) is
    // looked up as (0, 0, 0).
    return GRZ::EvaluateFieldAtGridPoint(*this, GetValues(), {p.x - 0.5f, p.y - 0.5f, p.z - 0.5f});
}

float QelGrid3DGeom::ValueAtByCode(const QelVector3& p) const {
    return GRZ::EvaluateFieldAtGridPoint(*this, GetValues(), {p.x - 0.5f, p.y - 0.5f, p.z - 0.5f},
                                         GRZ::StencilLookup::kByCode);
}

void QelGrid3DGeom::CopyNodeData(TreeNodeId to, const GRZ::QelGrid3D& other, TreeNodeId from) {
    const QelGrid3DGeom* source = dynamic_cast<const QelGrid3DGeom*>(&other);
    // A grid of another class has no such data, so the node keeps what it holds.
    if (!source) return;
    fValues[to] = source->fValues[from];
    // The flag of the source decides, not that of this grid. When it is off, channel 0 of the
    // target keeps its old tag.
    if (source->fSharesTags) fTags[0][to] = source->fTags[0][from];
    fTags[1][to] = source->fTags[1][from];
}

bool QelGrid3DGeom::Reset() {
    FillLeaves(GRZ::kUnsetFieldValue, true);
    return true;
}

void QelGrid3DGeom::FillLeaves(float value, bool withBorder) {
    GRZ::TraversalState at;
    for (StartTraversal(&at, withBorder); at.current != kNoNode; NextNode(&at, withBorder))
        if (IsLeaf(at.current)) fValues[at.current] = value;
}

void QelGrid3DGeom::InitChildValues(TreeNodeId parent, TreeNodeId block) {
    for (TreeNodeId child = block; child < block + 8; ++child) {
        fValues[child] = GRZ::kUnsetFieldValue;
        FlagsRef(child).outside = FlagsRef(parent).outside;
    }
}

void QelGrid3DGeom::SpreadToChildren(TreeNodeId node) {
    for (uint32_t k = 0; k < 8; ++k)
        fValues[ChildOf(node, k)] = fValues[node];
}

bool QelGrid3DGeom::CanCoarsen(TreeNodeId node) const {
    // The leaf test must come before the loop, which needs children to look at.
    if (FlagsRef(node).keepRefined || IsLeaf(node) || !IsShallow(node)) return false;
    for (uint32_t k = 0; k < 8; ++k)
        if (!FlagsRef(ChildOf(node, k)).mergeable) return false;

    // The 26 cells around the node, except those beyond the edge of the grid.
    constexpr uint32_t kStay = 6;
    // A missing cell stays missing through the remaining steps, so FaceNeighbour() is never asked
    // about kNoNode.
    const auto step = [this](TreeNodeId from, uint32_t direction) {
        return direction == kStay || from == kNoNode ? from : FaceNeighbour(from, direction);
    };
    for (const uint32_t z : {kStay, 4u, 5u})
        for (const uint32_t x : {kStay, 0u, 1u})
            for (const uint32_t y : {kStay, 2u, 3u}) {
                // Diagonal neighbours are reached by up to three face steps, e.g. 4, 0, 2 for a
                // corner. Three times kStay gives the node itself, which has already passed the
                // IsShallow() test.
                const TreeNodeId cell = step(step(step(node, z), x), y);
                if (cell != kNoNode && !IsLeaf(cell) && !IsShallow(cell)) return false;
            }
    return true;
}

void QelGrid3DGeom::Coarsen(TreeNodeId node, GRZ::TreeIdList* merged) {
    if (FlagsRef(node).noCoarsen || !CanCoarsen(node)) return;
    float sum = 0;
    for (const uint32_t k : {1u, 0u, 2u, 3u, 4u, 5u, 6u, 7u})
        sum += fValues[ChildOf(node, k)];
    // If the list can't take the node, its value must stay as it was, since the caller won't learn
    // that it should remove the children.
    if (merged->Append(node)) fValues[node] = sum * 0.125f;
}
