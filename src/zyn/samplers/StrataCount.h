#pragma once

#include <bit>
#include <cstdint>

namespace ZYN {

// A divisor that every sample divides by. It is mostly a power of two, and shifts then.
class StrataCount {
public:
    explicit StrataCount(uint32_t count = 1)
        : mnCount(count),
          mnMask(count - 1),
          mnLog2(std::countr_zero(count)),
          mfInverse(1.0f / static_cast<float>(count)),
          mbPowerOfTwo(std::has_single_bit(count)) {}

    uint32_t value() const { return mnCount; }
    float inverse() const { return mfInverse; }

    uint32_t quotient(uint32_t n) const { return mbPowerOfTwo ? n >> mnLog2 : n / mnCount; }
    uint32_t remainder(uint32_t n) const { return mbPowerOfTwo ? n & mnMask : n % mnCount; }

private:
    uint32_t mnCount;
    uint32_t mnMask;
    int mnLog2;
    float mfInverse;
    bool mbPowerOfTwo;
};

} // namespace ZYN
