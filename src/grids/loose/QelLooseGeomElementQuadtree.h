#pragma once

#include <vector>

#include "grids/loose/QelLooseQuadtree.h"

// Finds the boxes in the plane that may overlap a box. Call InitFromFrame() first.
class QelLooseGeomElementQuadtree : public QelLooseQuadtree {
public:
    // False without memory; the element is then missing, all others stay.
    bool Insert(uint32_t id, const QelVector2& min, const QelVector2& max);

    // Appends the id of every element whose box overlaps the given one, and of some that lie
    // nearby. `extent` is the full width and height.
    void Query(const QelVector2& centre, const QelVector2& extent,
               std::vector<uint32_t>* out) const;

private:
    struct QueryBox;
    void QueryNode(GRZ::TreeNodeId node, const QelVector2& nodeCentre, float side,
                   const QueryBox& box, std::vector<uint32_t>* out) const;
};
