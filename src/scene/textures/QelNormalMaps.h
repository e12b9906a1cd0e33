// Turns height images into normal maps. For clients; nothing in the library calls it.
#pragma once

#include <algorithm>
#include <cstdint>

// The largest of a pixel's colour channels.
inline uint8_t QelMaxRGB(const uint8_t pixel[4]) {
    return std::max({pixel[0], pixel[1], pixel[2]});
}

// Both images have `width` x `height` pixels of four bytes without gaps, and may be the same. The
// image repeats at its borders. False without an output or memory.
bool QelConvertHeightToNormalMap(const uint8_t* pixels, int width, int height, uint8_t* out);
