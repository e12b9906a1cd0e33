// Extrapolates a grid's border ring from the interior, so that the field can be read, and its
// surface closed, up to the edge.
#pragma once

#include "grids/tree/TreeArray3D.h"

namespace GRZ {

// Each border leaf gets the value next to it on the interior side.
void ExtendFieldBorderConstant(const TreeArray3D& grid, float* values);

// Each border leaf continues the change across the last interior cells, times `slope`.
void ExtendFieldBorderLinear(const TreeArray3D& grid, float* values, float slope = 1);

} // namespace GRZ
