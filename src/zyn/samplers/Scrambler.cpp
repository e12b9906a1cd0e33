#include "zyn/samplers/Scrambler.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "zyn/core/Random.h"

namespace ZYN {

// The remainder; a division is spared where n is a power of two, as it mostly is.
static uint32_t Wrap(uint32_t value, uint32_t n) {
    return (n & (n - 1)) == 0 ? value & (n - 1) : value % n;
}

void Scrambler::init(int32_t n, int32_t m) {
    n = std::clamp(n, 1, kMaxSize);
    if (n == mnSize && m == mnTables) return;
    mnSize = n;
    mnTables = m;
    mTables.resize(static_cast<size_t>(m) * n);
    mPairs.resize(static_cast<size_t>(n) * n);
    for (size_t row = 0; row < mTables.size(); row += n)
        permute(&mTables[row]);
    for (size_t row = 0; row < mPairs.size(); row += n)
        permute(&mPairs[row]);
}

void Scrambler::permute(int32_t* out) {
    std::iota(out, out + mnSize, 0);
    for (int32_t left = mnSize; left > 1; --left)
        std::swap(out[left - 1], out[static_cast<int32_t>(RandomUnit() * left)]);
}

int32_t Scrambler::lookup(uint32_t a, uint32_t b, uint32_t c) const {
    const size_t element = mPairs[Wrap(a, mnSize) * mnSize + Wrap(b, mnSize)];
    return mTables[element + static_cast<size_t>(Wrap(c, mnTables)) * mnSize];
}

int32_t Scrambler::get(uint32_t i) const { return mTables[i % mTables.size()]; }

} // namespace ZYN
