#include "zyn/samplers/environment/GridSums.h"

#include <algorithm>

namespace ZYN {
namespace {

struct Bin {
    int32_t mnIndex;
    float mfFraction;
    float mfProbability;
};

// One of `count` bins, by the fraction x of their total. `sum` returns the running sums. Always
// inline: returning the bin would go through memory, which takes as long as the draw.
template <class Sum>
[[gnu::always_inline]] inline Bin drawBin(const Sum& sum, int32_t count, float x) {
    const float total = sum(count);
    if (!(total > 0)) return {0, 0, 0};

    // Comparing with all of the few sums is faster than a search with unpredictable branches. Skips
    // bins without weight.
    const float target = std::clamp(x, 0.0f, 0.999999f) * total;
    int32_t bin = 0;
    for (int32_t i = 1; i <= count; ++i) // the total too, so that the sums fill whole vectors
        bin += sum(i) <= target;
    bin = std::min(bin, count - 1);
    const float begin = sum(bin), end = sum(bin + 1);
    if (!(end > begin)) return {bin, 0, 0};
    return {bin, std::clamp((target - begin) / (end - begin), 0.0f, 1.0f), (end - begin) / total};
}

// `sumsAt` returns the running sums that start at an index of the table.
template <class SumsAt>
GridSums::Cell drawCell(const GridSums& grid, const SumsAt& sumsAt, float u, float v) {
    const Bin row = drawBin(sumsAt(0), grid.mnRows, v);
    const Bin column = drawBin(sumsAt(grid.columnSumsOf(row.mnIndex)), grid.mnColumns, u);
    return {column.mnIndex,
            row.mnIndex,
            {column.mfFraction, row.mfFraction},
            column.mfProbability * row.mfProbability};
}

} // namespace

GridSums::Cell GridSums::draw(const Weighted& a, const Weighted& b, float u, float v) const {
    const auto blended = [&](int32_t first) {
        return [&a, &b, first](int32_t i) {
            return a.mfWeight * a.mpSums[first + i] + b.mfWeight * b.mpSums[first + i];
        };
    };
    return drawCell(*this, blended, u, v);
}

GridSums::Cell GridSums::draw(const float* sums, float u, float v) const {
    const auto plain = [&](int32_t first) {
        return [own = sums + first](int32_t i) { return own[i]; };
    };
    return drawCell(*this, plain, u, v);
}

} // namespace ZYN
