#include "gl/raster/QelTextureBorders.h"

#include <cstring>
#include <optional>

#include "math/shapes/QelRectangle.h"

namespace {

class Texture {
public:
    Texture(const QelDrawBuffer& buffer, std::vector<uint8_t>& covered)
        : fPixels(buffer.pixels),
          fPixelBytes(size_t(buffer.bitsPerPixel / 8 * 4)),
          fWidth(WidthOf(buffer.tileRect)),
          fHeight(HeightOf(buffer.tileRect)),
          fIsWhole(fWidth == buffer.sceneSize.width && fHeight == buffer.sceneSize.height),
          fCovered(covered) {}

    // By one pixel.
    void GrowFaces(int firstRow, int lastRow) {
        std::vector<size_t> grown;
        for (int y = firstRow; y <= lastRow; ++y)
            for (int x = 0; x < fWidth; ++x) {
                const std::optional<size_t> index = FindPixel(x, y);
                if (!index || fCovered[*index]) continue;
                const std::optional<size_t> neighbour = FindCoveredNeighbour(x, y);
                if (!neighbour) continue;
                std::memcpy(PixelAt(*index), PixelAt(*neighbour), fPixelBytes);
                grown.push_back(*index);
            }
        for (const size_t index : grown)
            fCovered[index] = 1;
    }

private:
    uint8_t* PixelAt(size_t index) const { return fPixels + index * fPixelBytes; }

    // None beside a tile.
    std::optional<size_t> FindPixel(int x, int y) const {
        if (fIsWhole) {
            x = (x + fWidth) % fWidth;
            y = (y + fHeight) % fHeight;
        }
        if (x < 0 || y < 0 || x >= fWidth || y >= fHeight) return std::nullopt;
        return size_t(y) * size_t(fWidth) + size_t(x);
    }

    std::optional<size_t> FindCoveredNeighbour(int x, int y) const {
        constexpr int kSteps[][2] = {{-1, 0},  {1, 0},  {0, -1}, {0, 1},
                                     {-1, -1}, {1, -1}, {-1, 1}, {1, 1}};
        for (const auto& [across, down] : kSteps) {
            const std::optional<size_t> index = FindPixel(x + across, y + down);
            if (index && fCovered[*index]) return index;
        }
        return std::nullopt;
    }

    uint8_t* const fPixels;
    const size_t fPixelBytes;
    const int fWidth, fHeight;
    const bool fIsWhole;
    std::vector<uint8_t>& fCovered;
};

} // namespace

std::vector<uint8_t> QelRunOverBorders(const QelDrawBuffer& buffer, std::vector<uint8_t> covered,
                                       int firstRow, int lastRow) {
    Texture texture(buffer, covered);
    for (int step = 0; step < kQelBorderWidth; ++step)
        texture.GrowFaces(firstRow - kQelBorderWidth, lastRow + kQelBorderWidth);
    return covered;
}
