#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

// The weights of a small grid's cells as running sums, for drawing a cell. First the rows + 1 sums
// over the rows, starting with 0, then columns + 1 sums for each row.
// This is only the layout: a sampler keeps thousands of such tables in one array.
struct GridSums {
    int32_t mnColumns = 0;
    int32_t mnRows = 0;

    int32_t columnSumsOf(int32_t row) const { return mnRows + 1 + row * (mnColumns + 1); }
    int32_t size() const { return columnSumsOf(mnRows); }

    struct Cell {
        int32_t mnColumn;
        int32_t mnRow;
        float2 mFraction; // where in the cell the random numbers fell: uniform numbers again
        float mfProbability;
    };

    // A table of this layout and its weight.
    struct Weighted {
        const float* mpSums;
        float mfWeight;
    };

    // Draws from the weighted sum of two tables. The probability is 0 if there is no weight.
    Cell draw(const Weighted& a, const Weighted& b, float u, float v) const;
    Cell draw(const float* sums, float u, float v) const; // from one
};

} // namespace ZYN
