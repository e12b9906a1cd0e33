/*
 * Keeps each box at a node whose square, enlarged by kLooseness, contains it, or at the root,
 * which takes anything. Insert goes down from the root as far as the box fits, subdividing leaves
 * on its way. Query follows the enlarged squares that meet its box and reports whole lists without
 * testing single elements, so both have to enlarge the squares alike.
 */
#include "grids/loose/QelLooseGeomElementQuadtree.h"

#include <cmath>

namespace {

QelVector2 ChildCentre(const QelVector2& centre, float childSide, uint32_t quadrant) {
    const float offset = childSide / 2;
    return {centre.x + (quadrant & 1 ? offset : -offset),
            centre.y + (quadrant & 2 ? offset : -offset)};
}

} // namespace

// In grid coordinates.
struct QelLooseGeomElementQuadtree::QueryBox {
    QelVector2 centre;
    QelVector2 extent;
};

bool QelLooseGeomElementQuadtree::Insert(uint32_t id, const QelVector2& min,
                                         const QelVector2& max) {
    if (!HasRootGrid()) return false;
    const QelVector2 a = GetFrame().PointToGrid(min);
    const QelVector2 b = GetFrame().PointToGrid(max);
    const QelVector2 centre = {(a.x + b.x) / 2, (a.y + b.y) / 2};
    const QelVector2 size = {b.x - a.x, b.y - a.y};

    GRZ::TreeNodeId node = RootCellId(0, 0);
    QelVector2 nodeCentre = {0.5f, 0.5f};
    float side = 0.5f; // of the children
    for (uint32_t level = 0; level < GetFrame().GetMaxLevel(); ++level, side /= 2) {
        // The bits match ChildCentre: from the root, (0.7, 0.2) gives quadrant 1, centred at
        // (0.75, 0.25).
        const uint32_t quadrant =
            (centre.x > nodeCentre.x ? 1 : 0) + (centre.y > nodeCentre.y ? 2 : 0);
        nodeCentre = ChildCentre(nodeCentre, side, quadrant);
        const float looseSide = side * (1 + 2 * kLooseness);
        // The box fits if its distance plus half its size is at most half of looseSide; here
        // everything is doubled.
        if (2 * std::fabs(centre.x - nodeCentre.x) > looseSide - size.x ||
            2 * std::fabs(centre.y - nodeCentre.y) > looseSide - size.y)
            break;
        // Without memory the box stays at this coarser node, where Query still finds it.
        if (IsLeaf(node) && !SubdivideNode(node)) break;
        node = ChildOf(node, quadrant);
    }
    return AddToNode(node, id);
}

void QelLooseGeomElementQuadtree::Query(const QelVector2& centre, const QelVector2& extent,
                                        std::vector<uint32_t>* out) const {
    if (!HasRootGrid()) return;
    const QueryBox box = {GetFrame().PointToGrid(centre), GetFrame().VectorToGrid(extent)};
    QueryNode(RootCellId(0, 0), {0.5f, 0.5f}, 1, box, out);
}

void QelLooseGeomElementQuadtree::QueryNode(GRZ::TreeNodeId node, const QelVector2& nodeCentre,
                                            float side, const QueryBox& box,
                                            std::vector<uint32_t>* out) const {
    // Elements at the root may be anywhere.
    const float looseSide = side * (1 + 2 * kLooseness);
    // Here side is the node's own. Insert tested every level on its way down, so all elements
    // below a node are within its enlarged square too, and the whole subtree can be skipped.
    if (LevelOf(node) > 0 &&
        (2 * std::fabs(box.centre.x - nodeCentre.x) > looseSide + box.extent.x ||
         2 * std::fabs(box.centre.y - nodeCentre.y) > looseSide + box.extent.y))
        return;
    for (uint32_t slot = fHeads[node]; slot != 0; slot = fSlots[slot].next)
        out->push_back(fSlots[slot].id);
    if (IsLeaf(node)) return;
    for (uint32_t k = 0; k < 4; ++k)
        QueryNode(ChildOf(node, k), ChildCentre(nodeCentre, side / 2, k), side / 2, box, out);
}
