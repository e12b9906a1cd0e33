#pragma once

#include <cstdint>

struct QelDrawBuffer;

// Fills the buffer with a cross: the sign that there is no picture. Its bars start in the two left
// corners and run at 45 degrees; the rest becomes transparent black. `color` is one pixel as it
// lies in memory, read as a little-endian number. Nothing happens without pixels or for a
// tile outside the image.
void QelDrawCross(const QelDrawBuffer& buffer, uint32_t color);
