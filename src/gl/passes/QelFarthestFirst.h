// The order in which see-through things are drawn.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The places of the depths from the largest to the smallest. Depths that hardly differ keep their
// order.
std::vector<uint32_t> QelFarthestFirst(std::span<const float> depths);
