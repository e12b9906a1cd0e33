#include "host/SketchPen.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <new>

#include "records/QelDrawBuffer.h"

namespace {

constexpr int kCell = 64, kCellsOnSide = 4, kTones = 16, kSize = kCell * kCellsOnSide;

// How dark a set of parallel strokes is at a place: 16 pixels apart, a little wavy, and softer at
// their edges.
float StrokesAt(int x, int y, int slope, int shift, float width) {
    const float wave = 1.2f * std::sin(2 * float(M_PI) * float(x + 2 * y) / kCell);
    const float across = float(x + slope * y + shift + 4 * kCell) + wave;
    const float distance = std::fabs(std::remainder(across, 16.0f)) * 0.7071f;
    return std::clamp(width / 2 + 0.5f - distance, 0.0f, 1.0f);
}

// The strokes of a lighter tone are there in all darker ones too, so that tones blend.
float DarknessAt(int x, int y, int tone) {
    constexpr struct { int slope, shift; } kSets[] = {{1, 0}, {1, 8}, {-1, 3}, {-1, 11}};
    float light = 1;
    const float strength = float(kTones - 1 - tone) / float(kTones - 1) * 4;
    for (int i = 0; i < 4; ++i) {
        const float width = std::clamp(strength - float(i), 0.0f, 1.0f) * 2.6f;
        if (width > 0) light *= 1 - 0.72f * StrokesAt(x, y, kSets[i].slope, kSets[i].shift, width);
    }
    return 1 - light;
}

} // namespace

void DrawSketchPen(QelDrawBuffer* image) {
    *image = {};
    image->pixels = static_cast<uint8_t*>(std::malloc(kSize * kSize * 4));
    if (!image->pixels) throw std::bad_alloc();
    image->rowBytes = kSize * 4;
    image->sceneSize = {kSize, kSize};
    image->tileRect = {0, 0, kSize, kSize};
    image->bitsPerPixel = 8;
    uint8_t* pixel = image->pixels;
    for (int row = kSize - 1; row >= 0; --row) // the bottom row comes first
        for (int column = 0; column < kSize; ++column, pixel += 4) {
            const int tone =
                kTones - 1 - (row / kCell * kCellsOnSide + (kCellsOnSide - 1 - column / kCell));
            const float light = 1 - DarknessAt(column % kCell, row % kCell, tone);
            std::fill_n(pixel, 3, uint8_t(255 * light));
            pixel[3] = 255;
        }
}
