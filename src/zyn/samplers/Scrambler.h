#pragma once

#include <cstdint>
#include <vector>

#include "zyn/samplers/StrataCount.h"

namespace ZYN {

// Tables of random permutations of 0 to n - 1, with which samples visit their strata in an order
// that differs from pixel to pixel. Read-only once init ran.
class Scrambler {
public:
    // Enough for any count of samples that a render finishes with.
    static constexpr int32_t kMaxSize = 1024;

    // n elements, m tables. Keeps the tables when both are as before. n is limited, since n * n
    // entries are made.
    void init(int32_t n, int32_t m);

    // A random permutation of 0 to n - 1.
    void permute(int32_t* out);

    // Element b of pair row a, passed through table c.
    int32_t lookup(uint32_t a, uint32_t b, uint32_t c) const;

    int32_t get(uint32_t i) const;

private:
    std::vector<int32_t> mTables; // m rows of n
    std::vector<int32_t> mPairs;  // n rows of n
    StrataCount mSize{0};
    StrataCount mTableCount{0};
};

} // namespace ZYN
