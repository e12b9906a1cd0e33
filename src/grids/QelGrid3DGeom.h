#pragma once

#include "grids/QelGrid3D.h"
#include "grids/field/FieldEvaluation.h"
#include "grids/tree/TreeIdList.h"

// An adaptive grid with a field: one value at each node, and two bytes for whoever refines it.
class QelGrid3DGeom : public GRZ::QelGrid3D {
public:
    QelGrid3DGeom();

    // In grid coordinates, where interior root cell (0, 0, 0) covers 0 to 1. Anywhere outside the
    // grid the field is as at the nearest place inside; kUnsetFieldValue for what isn't a number.
    float ValueAt(const QelVector3& point) const;
    float ValueAtByCode(const QelVector3& point) const; // the same, found another way

    float* GetValues() const { return fValues.GetData(); }
    float& Value(GRZ::TreeNodeId node) { return fValues[node]; }
    uint8_t& Tag(int channel, GRZ::TreeNodeId node) { return fTags[channel][node]; }
    // Whether copies from this grid take over the first channel of tags.
    void ShareTags(bool share) { fSharesTags = share; }

    void CopyNodeData(GRZ::TreeNodeId to, const GRZ::QelGrid3D& other,
                      GRZ::TreeNodeId from) override;
    // kUnsetFieldValue in every leaf.
    bool Reset() override;
    void FillLeaves(float value, bool withBorder);

    // For a fresh block of children: unset values, and the parent's place in- or outside.
    void InitChildValues(GRZ::TreeNodeId parent, GRZ::TreeNodeId block);
    void SpreadToChildren(GRZ::TreeNodeId node);

    // Whether the node's children may go without leaving a neighbour two levels finer.
    bool CanCoarsen(GRZ::TreeNodeId node) const;
    // If they may, the node takes their mean and goes to the list. Removing them is the caller's.
    void Coarsen(GRZ::TreeNodeId node, GRZ::TreeIdList* merged);

private:
    GRZ::TreeDataPool<float, 8> fValues;
    GRZ::TreeDataPool<uint8_t, 8> fTags[2];
    bool fSharesTags = true;
};
