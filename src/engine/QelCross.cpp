#include "engine/QelCross.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "records/QelDrawBuffer.h"

namespace {

// How many of the pixels from `begin` to `end` an image of the given size has.
int64_t CountInside(int64_t begin, int64_t end, int64_t size) {
    return std::min(end - begin, size - std::max<int64_t>(begin, 0));
}

} // namespace

void QelDrawCross(const QelDrawBuffer& buffer, uint32_t color) {
    if (!buffer.pixels) return;
    constexpr int64_t kReach = 20; // a bar is 39 pixels wide
    constexpr int64_t kPixelBytes = 4;
    const QelRect& tile = buffer.tileRect;
    const int64_t rowBytes = buffer.rowBytes;
    // Whatever the tile claims, there are no pixels outside the image or beyond the row bytes.
    const int64_t rows = CountInside(tile.top, tile.bottom, buffer.sceneSize.height);
    const int64_t columns = std::min(CountInside(tile.left, tile.right, buffer.sceneSize.width),
                                     std::abs(rowBytes) / kPixelBytes);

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
