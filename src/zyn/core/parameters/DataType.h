#pragma once

#include <cstddef>
#include <cstdint>

namespace ZYN {

// The element type of a parameter, a vertex or face stream, or a pixel.
enum DATA_TYPE : uint32_t {
    BOOL = 0,
    CHAR = 1,
    UCHAR = 2,
    SHORT = 3,
    USHORT = 4,
    INT = 7,
    UINT = 8,
    INT64 = 9,
    UINT64 = 10,
    HALF = 11,
    FLOAT = 12,
    DOUBLE = 13,
    POINTER = 14,
};

// In bytes; 0 for invalid values.
constexpr size_t GetDataTypeSize(DATA_TYPE type) {
    constexpr uint8_t kSizes[] = {1, 1, 1, 2, 2, 0, 0, 4, 4, 8, 8, 2, 4, 8, 8};
    return type < sizeof(kSizes) ? kSizes[type] : 0;
}

} // namespace ZYN
