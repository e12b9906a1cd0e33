#include "scene/textures/QelNormalMaps.h"

#include <memory>
#include <new>

bool QelConvertHeightToNormalMap(const uint8_t* pixels, int width, int height, uint8_t* out) {
    if (!out) return false;
    if (width < 1 || height < 1) return true;
    const size_t columns = size_t(width), rows = size_t(height);
    const std::unique_ptr<uint8_t[]> heights(new (std::nothrow) uint8_t[columns * rows]);
    if (!heights) return false;
    for (size_t i = 0; i < columns * rows; ++i)
        heights[i] = QelMaxRGB(pixels + 4 * i);

    // A slope over the whole range changes the component by 127.
    const auto component = [](int before, int after) {
        return uint8_t(127.0f * float(before - after) / 255.0f + 127.0f);
    };
    for (size_t y = 0; y < rows; ++y) {
        const uint8_t* row = &heights[y * columns];
        const uint8_t* above = &heights[(y ? y - 1 : rows - 1) * columns];
        const uint8_t* below = &heights[(y + 1 < rows ? y + 1 : 0) * columns];
        for (size_t x = 0; x < columns; ++x, out += 4) {
            out[0] = component(row[x ? x - 1 : columns - 1], row[x + 1 < columns ? x + 1 : 0]);
            out[1] = component(above[x], below[x]);
            out[2] = 127;
            out[3] = 255;
        }
    }
    return true;
}
