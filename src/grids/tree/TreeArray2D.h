#pragma once

#include "grids/tree/TreeArrayBase.h"

namespace GRZ {

// Quadtrees over a grid of root cells in the plane.
using TreeArray2D = TreeArrayBase<4>;

} // namespace GRZ
