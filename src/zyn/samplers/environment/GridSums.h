#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

// The weights of a small grid's cells as running sums, ready for a cell to be drawn. First come the
// sums over the rows, which are rows + 1 numbers that begin with 0, then those inside each row,
// columns + 1 numbers a row.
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

    // A table of this layout, and how much it counts.
    struct Weighted {
        const float* mpSums;
        float mfWeight;
    };

    // Draws from the weighted sum of two tables. The probability is 0 when there is no weight.
    Cell draw(const Weighted& a, const Weighted& b, float u, float v) const;
    Cell draw(const float* sums, float u, float v) const; // from one
};

} // namespace ZYN
