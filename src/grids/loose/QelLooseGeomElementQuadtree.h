#pragma once

#include <vector>

#include "grids/loose/QelLooseQuadtree.h"

// Finds boxes in the plane that may overlap a given one. Call InitFromFrame() first.
class QelLooseGeomElementQuadtree : public QelLooseQuadtree {
public:
    // False without memory; the element is then missing.
    bool Insert(uint32_t id, const QelVector2& min, const QelVector2& max);

    // Appends the ids of all elements whose boxes overlap the given one, and of some nearby.
    // `extent` is the full width and height.
    void Query(const QelVector2& centre, const QelVector2& extent,
               std::vector<uint32_t>* out) const;

private:
    struct QueryBox;
    void QueryNode(GRZ::TreeNodeId node, const QelVector2& nodeCentre, float side,
                   const QueryBox& box, std::vector<uint32_t>* out) const;
};
