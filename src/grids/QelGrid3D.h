#pragma once

#include "grids/QelGridFrame3D.h"
#include "grids/tree/TreeArray3D.h"

namespace GRZ {

// Octrees with a place in the world. What a grid keeps at its nodes is up to the classes above.
class QelGrid3D : public TreeArray3D {
public:
    // Copies what is kept at one node of another grid of the same class.
    virtual void CopyNodeData(TreeNodeId to, const QelGrid3D& other, TreeNodeId from);

    // Brings what is kept at the nodes to its first state, after a new layout.
    virtual bool Reset() = 0;

    // Lays the root cells out as the frame says. False without memory; the grid is then empty.
    virtual bool SetupFromFrame();

    const QelGridFrame3D& GetFrame() const { return fFrame; }
    void SetFrame(const QelGridFrame3D& frame) { fFrame = frame; }

private:
    QelGridFrame3D fFrame;
};

} // namespace GRZ
