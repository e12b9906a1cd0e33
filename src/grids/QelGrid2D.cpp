/*
 * Turns the stored frame into root cells, and resets the node data only if that layout succeeded.
 */
#include "grids/QelGrid2D.h"

namespace GRZ {

bool QelGrid2D::SetupFromFrame() {
    return LayoutRootGrid(fFrame.GetRootCells(), fFrame.GetBorder(), fFrame.GetMaxLevel()) &&
           Reset();
}

} // namespace GRZ
