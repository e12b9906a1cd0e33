// Gives the border ring of a grid values that follow from the interior, so that the field can be
// read, and its surface closed, up to the edge.
#pragma once

#include "grids/tree/TreeArray3D.h"

namespace GRZ {

// Each border leaf takes the value next to it on the interior side.
void ExtendFieldBorderConstant(const TreeArray3D& grid, float* values);

// Each border leaf goes on as the field changes across the last interior cells, times `slope`.
void ExtendFieldBorderLinear(const TreeArray3D& grid, float* values, float slope = 1);

} // namespace GRZ
