#include "engine/QelCross.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "records/QelDrawBuffer.h"

void QelDrawCross(const QelDrawBuffer& buffer, uint32_t color) {
    if (!buffer.pixels) return;
    constexpr int64_t kReach = 20; // a bar is 39 pixels wide
    constexpr int64_t kPixelBytes = 4;
    const QelRect& tile = buffer.tileRect;
    const int64_t rows = int64_t{tile.bottom} - tile.top;
    const int64_t rowBytes = buffer.rowBytes;
    // The last row of a buffer ends with its row bytes, whatever width the tile claims.
    const int64_t columns =
        std::min(int64_t{tile.right} - tile.left, std::abs(rowBytes) / kPixelBytes);

    for (int64_t row = 0; row < rows; row++) {
        uint8_t* pixel = buffer.pixels + row * rowBytes;
        for (int64_t column = 0; column < columns; column++, pixel += kPixelBytes) {
            const bool falling = std::abs(column - row) < kReach;
            const bool rising = std::abs(column + row - (rows - 1)) < kReach;
            const uint32_t value = falling || rising ? color : 0;
            std::memcpy(pixel, &value, kPixelBytes);
        }
    }
}
