#pragma once

#include "grids/QelGrid2D.h"
#include "grids/loose/ElementSlots.h"

// A quadtree for elements with a size. An element belongs to one node and may extend beyond its
// square by half the square's side, so that even small elements on a dividing line get deep into
// the tree. Elements that fit nowhere, or are outside the frame, stay at the root.
class QelLooseQuadtree : public GRZ::QelGrid2D {
public:
    QelLooseQuadtree();

    // Frees the storage of the elements.
    bool Reset() override;

    // Removes all elements and lays out the tree over the frame. Call it before the first insert,
    // and as often as needed. False without memory; the tree then takes no elements.
    bool InitFromFrame(const GRZ::QelGridFrame2D& frame);

protected:
    static constexpr float kLooseness = 0.5f;

    // False without memory.
    bool AddToNode(GRZ::TreeNodeId node, uint32_t id);
    bool SubdivideNode(GRZ::TreeNodeId node);

    GRZ::TreeDataPool<uint32_t, 4> fHeads; // each node's list in fSlots
    ElementSlots fSlots;
};
