// One of several views that are drawn one by one, in this order, and mixed in memory.
#pragma once

#include <cstdint>

struct QelViewShare {
    int number = 0;
    int count = 1;
    // What the mixture shows of the view: bit 8 * y + x stands for a pixel of each block of 8 x 8,
    // counted from the view's corner. The ray tracer leaves the other pixels out.
    uint64_t pixels = ~uint64_t(0);
};
