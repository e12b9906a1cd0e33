#pragma once

#include "grids/QelGrid3D.h"
#include "grids/field/FieldEvaluation.h"
#include "grids/tree/TreeIdList.h"

// An adaptive grid with a field: one value per node, and two bytes for the code that refines it.
class QelGrid3DGeom : public GRZ::QelGrid3D {
public:
    QelGrid3DGeom();

    // In grid coordinates, where interior root cell (0, 0, 0) covers 0 to 1. Outside the grid this
    // is the value of the nearest place inside; for NaN it is kUnsetFieldValue.
    float ValueAt(const QelVector3& point) const;
    float ValueAtByCode(const QelVector3& point) const; // the same, found another way

    float* GetValues() const { return fValues.GetData(); }
    float& Value(GRZ::TreeNodeId node) { return fValues[node]; }
    uint8_t& Tag(int channel, GRZ::TreeNodeId node) { return fTags[channel][node]; }
    // Whether copies from this grid include the first channel of tags.
    void ShareTags(bool share) { fSharesTags = share; }

    void CopyNodeData(GRZ::TreeNodeId to, const GRZ::QelGrid3D& other,
                      GRZ::TreeNodeId from) override;
    // kUnsetFieldValue in every leaf.
    bool Reset() override;
    void FillLeaves(float value, bool withBorder);

    // For a new block of children: sets unset values, and inherits the parent's place in- or
    // outside.
    void InitChildValues(GRZ::TreeNodeId parent, GRZ::TreeNodeId block);
    void SpreadToChildren(GRZ::TreeNodeId node);

    // False if removing the node's children would leave a neighbour two levels finer.
    bool CanCoarsen(GRZ::TreeNodeId node) const;
    // If that is possible, gives the node the mean of its children and adds it to the list. The
    // caller removes the children.
    void Coarsen(GRZ::TreeNodeId node, GRZ::TreeIdList* merged);

private:
    GRZ::TreeDataPool<float, 8> fValues;
    GRZ::TreeDataPool<uint8_t, 8> fTags[2];
    bool fSharesTags = true;
};
