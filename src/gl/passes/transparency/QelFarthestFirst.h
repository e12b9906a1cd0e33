// The order in which see-through things are drawn.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The places of the depths from the largest to the smallest. Depths that hardly differ keep their
// order.
std::vector<uint32_t> QelFarthestFirst(std::span<const float> depths);

// The same within each cell. `cells` names that of each depth and `places` the order of the cells.
std::vector<uint32_t> QelFarthestFirst(std::span<const float> depths,
                                       std::span<const uint32_t> cells,
                                       std::span<const uint32_t> places);
