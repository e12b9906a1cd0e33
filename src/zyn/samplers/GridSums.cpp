#include "zyn/samplers/GridSums.h"

#include <algorithm>

namespace ZYN {
namespace {

struct Bin {
    int32_t mnIndex;
    float mfFraction;
    float mfProbability;
};

// One of `count` bins, by the share x of their total. The sums begin at `offset`.
Bin drawBin(const GridSums::Weighted& a, const GridSums::Weighted& b, int32_t offset, int32_t count,
            float x) {
    const auto sum = [&](int32_t i) {
        return a.mfWeight * a.mpSums[offset + i] + b.mfWeight * b.mpSums[offset + i];
    };
    const float total = sum(count);
    if (!(total > 0)) return {0, 0, 0};

    // Comparing with all of the few sums is faster than a search, whose branches the processor
    // can't foresee. Bins without weight are passed over.
    const float target = std::clamp(x, 0.0f, 0.999999f) * total;
    int32_t bin = 0;
    for (int32_t i = 1; i < count; ++i)
        bin += sum(i) <= target;
    const float begin = sum(bin), end = sum(bin + 1);
    if (!(end > begin)) return {bin, 0, 0};
    return {bin, std::clamp((target - begin) / (end - begin), 0.0f, 1.0f), (end - begin) / total};
}

} // namespace

GridSums::Cell GridSums::draw(const Weighted& a, const Weighted& b, float u, float v) const {
    const Bin row = drawBin(a, b, 0, mnRows, v);
    const Bin column = drawBin(a, b, columnSumsOf(row.mnIndex), mnColumns, u);
    return {column.mnIndex,
            row.mnIndex,
            {column.mfFraction, row.mfFraction},
            column.mfProbability * row.mfProbability};
}

} // namespace ZYN
