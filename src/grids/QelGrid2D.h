#pragma once

#include "grids/QelGridFrame2D.h"
#include "grids/tree/TreeArray2D.h"

namespace GRZ {

// Quadtrees with a place in the plane.
class QelGrid2D : public TreeArray2D {
public:
    // Brings what is kept at the nodes to its first state, after a new layout.
    virtual bool Reset() { return true; }

    // Lays the root cells out as the frame says. False without memory; the grid is then empty.
    virtual bool SetupFromFrame();

    const QelGridFrame2D& GetFrame() const { return fFrame; }
    void SetFrame(const QelGridFrame2D& frame) { fFrame = frame; }

private:
    QelGridFrame2D fFrame;
};

} // namespace GRZ
