// Bitsets over bytes, as the display list keeps them for the faces of a mesh.
#pragma once

#include <cstdint>

inline bool QelTestBit(uint32_t index, const uint8_t* bytes) {
    return (bytes[index / 8] >> (index % 8)) & 1;
}

// For clients.
inline void QelSetBit(uint32_t index, bool on, uint8_t* bytes) {
    const uint8_t bit = uint8_t(1u << (index % 8));
    bytes[index / 8] = on ? bytes[index / 8] | bit : bytes[index / 8] & ~bit;
}
