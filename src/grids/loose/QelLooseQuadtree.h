#pragma once

#include "grids/QelGrid2D.h"
#include "grids/loose/ElementSlots.h"

// A quadtree for elements that have a size. Each lies at one node, whose square it may leave by
// half the square's side, so that a small element on a dividing line still lies deep in the tree.
// Elements that fit nowhere, or lie outside the frame, stay at the root.
class QelLooseQuadtree : public GRZ::QelGrid2D {
public:
    QelLooseQuadtree();

    // Frees the storage of the elements.
    bool Reset() override;

    // Removes all elements and lays the tree out over the frame; valid any number of times, and
    // needed before the first element. False without memory; the tree then takes no elements.
    virtual bool InitFromFrame(const GRZ::QelGridFrame2D& frame);

protected:
    static constexpr float kLooseness = 0.5f;

    // False without memory.
    bool AddToNode(GRZ::TreeNodeId node, uint32_t id);
    bool SubdivideNode(GRZ::TreeNodeId node);

    GRZ::TreeDataPool<uint32_t, 4> fHeads; // each node's list in fSlots
    ElementSlots fSlots;
};
