#include "engine/pixels/QelFrameTarget.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

#include "math/shapes/QelRectangle.h"

namespace {

constexpr int kChannels = 4;

uint8_t* RowOf(const QelDrawBuffer& buffer, int row) {
    return buffer.pixels + int64_t{buffer.rowBytes} * row;
}

// Both pixels hold colour and opacity, the colour not yet multiplied by it.
void LayPixelOver(float* far, const float* near) {
    constexpr int kAlpha = 3;
    const float nearShare = near[kAlpha];
    const float farShare = far[kAlpha] * (1 - nearShare);
    const float alpha = nearShare + farShare;
    if (alpha <= 0) return;
    for (int channel = 0; channel < kAlpha; channel++)
        far[channel] = (near[channel] * nearShare + far[channel] * farShare) / alpha;
    far[kAlpha] = alpha;
}

void LayPixelOver(uint8_t* far, const uint8_t* near) {
    constexpr float kWhite = 255;
    float lower[kChannels], upper[kChannels];
    for (int channel = 0; channel < kChannels; channel++) {
        lower[channel] = far[channel] / kWhite;
        upper[channel] = near[channel] / kWhite;
    }
    LayPixelOver(lower, upper);
    for (int channel = 0; channel < kChannels; channel++)
        far[channel] = static_cast<uint8_t>(lower[channel] * kWhite + 0.5f);
}

// Where the near picture keeps what the far one has at each place of a pixel.
using ChannelMap = std::array<uint16_t, kChannels>;

template <class Channel>
void LayRowOver(uint8_t* far, const uint8_t* near, int width, const ChannelMap& map) {
    auto* lower = reinterpret_cast<Channel*>(far);
    const auto* upper = reinterpret_cast<const Channel*>(near);
    for (int pixel = 0; pixel < width; pixel++, lower += kChannels, upper += kChannels) {
        const Channel ordered[] = {upper[map[0]], upper[map[1]], upper[map[2]], upper[map[3]]};
        LayPixelOver(lower, ordered);
    }
}

} // namespace

bool QelHoldsFloats(const QelDrawBuffer& buffer) {
    constexpr int64_t kPixelBytes = kChannels * sizeof(float);
    const int64_t width = int64_t{buffer.tileRect.right} - buffer.tileRect.left;
    return buffer.bitsPerPixel == 32 && std::abs(int64_t{buffer.rowBytes}) >= width * kPixelBytes;
}

void QelPackRows(QelDrawBuffer& buffer) {
    if (QelHoldsFloats(buffer)) return;
    const int dense = WidthOf(buffer.tileRect) * kChannels;
    buffer.rowBytes = buffer.rowBytes < 0 ? -dense : dense;
}

void QelFillEmpty(QelDrawBuffer& buffer) {
    if (!buffer.pixels || WidthOf(buffer.tileRect) < 1) return;
    const auto clear = [&buffer](int64_t bytes) {
        for (int row = 0; row < HeightOf(buffer.tileRect); row++)
            std::memset(RowOf(buffer, row), 0, size_t(bytes));
    };
    // A host that keeps to its own layout is to find nothing either.
    const int64_t deepPixels =
        int64_t{WidthOf(buffer.tileRect)} * kChannels * buffer.bitsPerPixel / 8;
    clear(std::clamp<int64_t>(deepPixels, 0, std::abs(int64_t{buffer.rowBytes})));
    QelPackRows(buffer);
    clear(std::abs(buffer.rowBytes));
}

QelTopDownRows::QelTopDownRows(QelDrawBuffer& buffer)
    : fBuffer(buffer), fBottomUp(buffer.pixels && buffer.rowBytes < 0) {
    if (!fBottomUp) return;
    buffer.pixels = RowOf(buffer, HeightOf(buffer.tileRect) - 1);
    buffer.rowBytes = -buffer.rowBytes;
}

QelTopDownRows::~QelTopDownRows() {
    if (!fBottomUp) return;
    const int last = HeightOf(fBuffer.tileRect) - 1;
    for (int row = 0; row < last - row; row++)
        std::swap_ranges(RowOf(fBuffer, row), RowOf(fBuffer, row) + fBuffer.rowBytes,
                         RowOf(fBuffer, last - row));
    fBuffer.pixels = RowOf(fBuffer, last);
    fBuffer.rowBytes = -fBuffer.rowBytes;
}

void QelLayOver(QelDrawBuffer& far, const QelDrawBuffer& near) {
    ChannelMap map;
    for (int channel = 0; channel < kChannels; channel++)
        map[far.channelPositions[channel]] = near.channelPositions[channel];
    const auto layRow = QelHoldsFloats(far) ? LayRowOver<float> : LayRowOver<uint8_t>;
    for (int row = 0; row < HeightOf(far.tileRect); row++)
        layRow(RowOf(far, row), RowOf(near, row), WidthOf(far.tileRect), map);
}
