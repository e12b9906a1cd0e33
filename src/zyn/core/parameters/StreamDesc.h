#pragma once

#include <cstdint>

#include "zyn/core/parameters/DataType.h"

namespace ZYN {

// A vertex or face stream of a mesh. The memory belongs to the client and is neither copied nor
// freed.
struct StreamDesc {
    uint16_t mnComponents = 0;
    int16_t mnStride = 0; // bytes from one element to the next; may be negative
    DATA_TYPE mType = FLOAT;
    const void* mpData = nullptr;

    bool isValid() const { return mpData != nullptr; }

    // A stride of 0 means that there are no gaps, the least number that one element stands for all.
    void set(uint32_t components, DATA_TYPE type, const void* data, int16_t stride);

    const void* at(int64_t element) const {
        return static_cast<const char*>(mpData) + element * mnStride;
    }
};

} // namespace ZYN
