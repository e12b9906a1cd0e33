#pragma once

#include "grids/QelGridFrame2D.h"
#include "grids/tree/TreeArray2D.h"

namespace GRZ {

// Quadtrees over a rectangle in the plane.
class QelGrid2D : public TreeArray2D {
public:
    // Resets the data kept at the nodes after a new layout.
    virtual bool Reset() { return true; }

    // Lays out the root cells as given by the frame. False without memory; the grid is then empty.
    bool SetupFromFrame();

    const QelGridFrame2D& GetFrame() const { return fFrame; }
    void SetFrame(const QelGridFrame2D& frame) { fFrame = frame; }

private:
    QelGridFrame2D fFrame;
};

} // namespace GRZ
