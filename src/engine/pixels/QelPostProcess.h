// Turns the pixels that OpenGL leaves into those that the host expects. OpenGL's alpha may tell how
// much of the background shows, and its colours are multiplied by the opacity.
#pragma once

#include <cstdint>

// In place; a pixel is four bytes, the last of them alpha. `flags` is of QelPostProcessing. Rows
// run in parallel.
void QelPostProcessReadBackBuffer(int width, int rows, int rowBytes, uint8_t* pixels,
                                  uint32_t flags);
void QelPostProcessPixel(uint8_t* pixel, uint32_t flags); // for clients
