#pragma once

#include <algorithm>
#include <cstdint>

namespace ZYN {

// A rectangle of pixels. Right and bottom are exclusive.
struct IRect2D {
    int32_t mnX = 0;
    int32_t mnY = 0;
    int32_t mnWidth = 0;
    int32_t mnHeight = 0;

    static IRect2D fromEdges(int32_t left, int32_t top, int32_t right, int32_t bottom) {
        return {left, top, right - left, bottom - top};
    }

    int32_t right() const { return mnX + mnWidth; }
    int32_t bottom() const { return mnY + mnHeight; }
    bool isEmpty() const { return mnWidth < 1 || mnHeight < 1; }
    bool contains(int32_t x, int32_t y) const {
        return x >= mnX && x < right() && y >= mnY && y < bottom();
    }

    // Width or height is 0 or negative if they don't overlap.
    IRect2D intersect(const IRect2D& other) const {
        return fromEdges(std::max(mnX, other.mnX), std::max(mnY, other.mnY),
                         std::min(right(), other.right()), std::min(bottom(), other.bottom()));
    }
    IRect2D movedBy(int32_t x, int32_t y) const { return {mnX + x, mnY + y, mnWidth, mnHeight}; }
};

} // namespace ZYN
