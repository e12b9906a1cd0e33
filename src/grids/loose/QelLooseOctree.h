#pragma once

#include <vector>

#include "grids/QelGrid3D.h"
#include "grids/loose/ElementSlots.h"

// An octree for elements with a size. An element belongs to one node and may extend beyond its cube
// by `looseness` times the cube's side. A leaf splits at five elements. Elements that fit nowhere,
// or are outside the frame, stay at the root.
class QelLooseOctree : public GRZ::QelGrid3D {
public:
    explicit QelLooseOctree(float looseness);

    // Frees the storage of the elements.
    bool Reset() override;

    // Removes all elements and lays out the tree over the frame. Call it before the first insert,
    // and as often as needed. A frame with many root cells becomes a single one with more levels.
    // False without memory; the tree then takes no elements.
    bool InitFromFrame(const GRZ::QelGridFrame3D& frame);

    // `point` is the middle of the element's box and `extent` its full size, both in grid
    // coordinates. False without memory; the element is then missing.
    bool Insert(uint32_t id, const QelVector3& point, const QelVector3& extent);

    // Appends all elements whose boxes touch the sphere, and some nearby. In world units.
    void Find(const QelVector3& point, float radius, std::vector<uint32_t>* out) const;

    struct ElementBox {
        QelVector3 point; // the box's middle, in grid coordinates
        QelVector3 extent;
    };

    // Iterates over the elements of one node. Valid until the next insert.
    class ElementIterator {
    public:
        ElementIterator(const QelLooseOctree& tree, GRZ::TreeNodeId node)
            : fTree(tree), fSlot(tree.fHeads[node]) {}
        bool IsAtEnd() const { return fSlot == 0; }
        void Next() { fSlot = fTree.fSlots[fSlot].next; }
        uint32_t GetId() const { return fTree.fSlots[fSlot].id; }
        const ElementBox& GetBox() const { return fTree.fBoxes.get()[fSlot - 1]; }

    private:
        const QelLooseOctree& fTree;
        uint32_t fSlot;
    };
    uint32_t CountElements(GRZ::TreeNodeId node) const;

    // From world to grid coordinates. Unlike the frame's matrix this subtracts before it scales,
    // which keeps apart points that are close together but far from the origin.
    QelVector3 PointToGrid(const QelVector3& point) const;

private:
    struct Sphere;

    int ChildFor(const ElementBox& box, float childSide, QelVector3* centre) const;
    bool IsWorthSplitting(GRZ::TreeNodeId node, const QelVector3& newcomer) const;
    bool Split(GRZ::TreeNodeId node, const QelVector3& centre, float childSide);
    bool AddToNode(GRZ::TreeNodeId node, uint32_t id, const ElementBox& box);
    bool GrowSlots();
    void Visit(GRZ::TreeNodeId node, const QelVector3& centre, float side, const Sphere& sphere,
               std::vector<uint32_t>* out) const;

    const float fLooseness;
    QelVector3 fOrigin = {};               // of the grid, in the world
    QelVector3 fScale = {};                // from the world to the grid
    GRZ::TreeDataPool<uint32_t, 8> fHeads; // each node's list in fSlots
    ElementSlots fSlots;
    QelMemoryPtr<ElementBox[]> fBoxes; // one for each slot
};
