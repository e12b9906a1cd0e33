/*
 * Shuffles tables of strata once and chains two of them in lookup. init has to run first, with m
 * above 0, since the remainders would divide by zero otherwise.
 */
#include "zyn/samplers/Scrambler.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "zyn/core/Random.h"

namespace ZYN {

void Scrambler::init(int32_t n, int32_t m) {
    n = std::clamp(n, 1, kMaxSize);
    if (mSize.value() == uint32_t(n) && mTableCount.value() == uint32_t(m)) return;
    mSize = StrataCount(n);
    mTableCount = StrataCount(m);
    mTables.resize(static_cast<size_t>(m) * n);
    mPairs.resize(static_cast<size_t>(n) * n);
    for (size_t row = 0; row < mTables.size(); row += n)
        permute(&mTables[row]);
    for (size_t row = 0; row < mPairs.size(); row += n)
        permute(&mPairs[row]);
}

void Scrambler::permute(int32_t* out) {
    std::iota(out, out + mSize.value(), 0);
    // RandomUnit has to stay below 1, or the index would be `left`, outside the entries still to
    // be placed.
    for (uint32_t left = mSize.value(); left > 1; --left)
        std::swap(out[left - 1], out[static_cast<int32_t>(RandomUnit() * left)]);
}

int32_t Scrambler::lookup(uint32_t a, uint32_t b, uint32_t c) const {
    // With n = 4, a = 6 and b = 3 read entry 2 * 4 + 3 = 11. For fixed a and c, b from 0 to n - 1
    // gives each stratum once.
    const size_t element = mPairs[mSize.remainder(a) * mSize.value() + mSize.remainder(b)];
    return mTables[element + static_cast<size_t>(mTableCount.remainder(c)) * mSize.value()];
}

int32_t Scrambler::get(uint32_t i) const { return mTables[i % mTables.size()]; }

} // namespace ZYN
