/*
 * Turns the stored frame into root cells and then resets the node data; copying a node does
 * nothing unless a subclass overrides it.
 */
#include "grids/QelGrid3D.h"

namespace GRZ {

void QelGrid3D::CopyNodeData(TreeNodeId, const QelGrid3D&, TreeNodeId) {}

bool QelGrid3D::SetupFromFrame() {
    return LayoutRootGrid(fFrame.GetRootCells(), fFrame.GetBorder(), fFrame.GetMaxLevel()) &&
           Reset();
}

} // namespace GRZ
