#pragma once

#include "grids/QelGridFrame3D.h"
#include "grids/tree/TreeArray3D.h"

namespace GRZ {

// Octrees over a box in the world. Subclasses decide what is kept at the nodes.
class QelGrid3D : public TreeArray3D {
public:
    // Copies the data of a node from another grid of the same class.
    virtual void CopyNodeData(TreeNodeId to, const QelGrid3D& other, TreeNodeId from);

    // Resets the data kept at the nodes after a new layout.
    virtual bool Reset() = 0;

    // Lays out the root cells as given by the frame. False without memory; the grid is then empty.
    bool SetupFromFrame();

    const QelGridFrame3D& GetFrame() const { return fFrame; }
    void SetFrame(const QelGridFrame3D& frame) { fFrame = frame; }

private:
    QelGridFrame3D fFrame;
};

} // namespace GRZ
