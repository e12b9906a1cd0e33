/*
 * Keeps a list of elements for each quadtree node: the root's starts empty in InitFromFrame(),
 * those of new children in SubdivideNode().
 */
#include "grids/loose/QelLooseQuadtree.h"

#include <algorithm>

QelLooseQuadtree::QelLooseQuadtree() : fHeads(GetPoolManager()) {}

bool QelLooseQuadtree::Reset() {
    fSlots.Release();
    return true;
}

bool QelLooseQuadtree::InitFromFrame(const GRZ::QelGridFrame2D& frame) {
    SetFrame(frame);
    if (!SetupFromFrame()) return false;
    fHeads[RootCellId(0, 0)] = 0;
    return true;
}

bool QelLooseQuadtree::AddToNode(GRZ::TreeNodeId node, uint32_t id) {
    if (fSlots.IsFull() && !fSlots.Grow()) return false;
    fSlots.Add(id, &fHeads[node]);
    return true;
}

bool QelLooseQuadtree::SubdivideNode(GRZ::TreeNodeId node) {
    if (!Subdivide(node)) return false;
    // The node's own elements stay with it; only the four children's lists are set.
    std::fill_n(fHeads.ElementAt(ChildOf(node)), 4, 0);
    return true;
}
