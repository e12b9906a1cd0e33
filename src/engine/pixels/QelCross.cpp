#include "engine/pixels/QelCross.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "engine/pixels/QelFrameTarget.h"

namespace {

// How many of the pixels from `begin` to `end` an image of the given size has.
int64_t CountInside(int64_t begin, int64_t end, int64_t size) {
    return std::min(end - begin, size - std::max<int64_t>(begin, 0));
}

} // namespace

void QelDrawCross(const QelDrawBuffer& buffer, uint32_t color) {
    if (!buffer.pixels) return;
    constexpr int64_t kReach = 20; // a bar is 39 pixels wide
    constexpr int kChannels = 4;
    const bool asFloats = QelHoldsFloats(buffer);
    const int64_t pixelBytes = kChannels * (asFloats ? sizeof(float) : 1);
    const QelRect& tile = buffer.tileRect;
    const int64_t rowBytes = buffer.rowBytes;
    // Whatever the tile claims, there are no pixels outside the image or beyond the row bytes.
    const int64_t rows = CountInside(tile.top, tile.bottom, buffer.sceneSize.height);
    const int64_t columns = std::min(CountInside(tile.left, tile.right, buffer.sceneSize.width),
                                     std::abs(rowBytes) / pixelBytes);

    for (int64_t row = 0; row < rows; row++) {
        uint8_t* pixel = buffer.pixels + row * rowBytes;
        for (int64_t column = 0; column < columns; column++, pixel += pixelBytes) {
            const bool falling = std::abs(column - row) < kReach;
            const bool rising = std::abs(column + row - (rows - 1)) < kReach;
            const uint32_t value = falling || rising ? color : 0;
            float floats[kChannels];
            for (int channel = 0; channel < kChannels; channel++)
                floats[channel] = static_cast<float>(value >> 8 * channel & 0xFF) / 255;
            std::memcpy(pixel, asFloats ? static_cast<const void*>(floats) : &value, pixelBytes);
        }
    }
}
