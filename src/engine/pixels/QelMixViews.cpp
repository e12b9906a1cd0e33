#include "engine/pixels/QelMixViews.h"

#include <algorithm>
#include <cstring>

#include "math/shapes/QelRectangle.h"
#include "records/QelRenderStyle.h"
#include "scene/frame/QelViewNumber.h"

namespace {

constexpr int kChannels = 4, kColors = 3, kAlpha = 3, kOpaque = 255;

// Calls `take` with the bytes of each row in both, and its number in the render area: tiles of one
// image have to fit together.
template <class Take>
void ForEachRow(QelDrawBuffer& picture, const QelDrawBuffer& view, Take take) {
    const QelRect& tile = picture.tileRect;
    for (int row = 0; row < HeightOf(tile); row++)
        take(picture.pixels + ptrdiff_t(row) * picture.rowBytes,
             view.pixels + ptrdiff_t(row) * view.rowBytes,
             tile.top - picture.allTileRect.top + row);
}

// `color` counts from red. Under a lens the leftmost colour is seen from the right.
int GetAlioscopyView(int x, int y, int color) {
    const int slant = (3 * (x % kAlioscopyViews) - y % kAlioscopyViews + color) % kAlioscopyViews;
    return (slant + kAlioscopyViews) % kAlioscopyViews;
}

// The three colours of a pixel come from views with an opacity of their own each. Here they are
// multiplied by it, and the picture's alpha holds the mean of the three.
void ShareAlphaOfColors(QelDrawBuffer& picture, const uint16_t* places) {
    ForEachRow(picture, picture, [&](uint8_t* to, const uint8_t*, int) {
        for (int x = 0; x < WidthOf(picture.tileRect); x++, to += kChannels) {
            const int alpha = std::min(to[places[kAlpha]] * 9 / 4, kOpaque); // 0.75 of the sum
            for (int color = 0; color < kColors && alpha; color++) {
                uint8_t& value = to[places[color]];
                value = uint8_t(std::min((value * kOpaque + alpha / 2) / alpha, kOpaque));
            }
            to[places[kAlpha]] = uint8_t(alpha);
        }
    });
}

bool IsRowOfEye(int y, bool isLeftEye) { return (y % 2 == 0) == isLeftEye; }

} // namespace

uint64_t QelFindShownPixels(uint32_t stereoType, int number, const QelRect& viewArea,
                            const QelRect& renderArea) {
    constexpr int kBlock = 8;
    const auto isShown = [&](int x, int y) {
        if (stereoType == k3DStereoHorizontalInterlaced) return IsRowOfEye(y, number == 1);
        if (stereoType != k3DStereoAlioscopy) return true;
        return GetAlioscopyView(x, y, 0) == number || GetAlioscopyView(x, y, 1) == number ||
               GetAlioscopyView(x, y, 2) == number;
    };
    uint64_t pixels = 0;
    for (int y = 0; y < kBlock; y++)
        for (int x = 0; x < kBlock; x++)
            if (isShown(viewArea.left + x, viewArea.top - renderArea.top + y))
                pixels |= uint64_t(1) << (kBlock * y + x);
    return pixels;
}

void QelTakeAnaglyphColors(QelDrawBuffer& picture, const QelDrawBuffer& view, bool isLeftEye) {
    const uint16_t* places = view.channelPositions;
    const int alpha = places[kAlpha];
    ForEachRow(picture, view, [&](uint8_t* to, const uint8_t* from, int) {
        for (int x = 0; x < WidthOf(picture.tileRect); x++, to += kChannels, from += kChannels) {
            // As wide as the wider of both, with each colour as strong as its own eye sees it.
            const int before = to[alpha], now = std::max<int>(before, from[alpha]);
            for (int color = 0; color < kColors && now; color++) {
                const bool isOwn = (color == 0) == isLeftEye;
                const uint8_t* source = isOwn ? from : to;
                const int share = isOwn ? from[alpha] : before;
                to[places[color]] = uint8_t(source[places[color]] * share / now);
            }
            to[alpha] = uint8_t(now);
        }
    });
}

void QelTakeRows(QelDrawBuffer& picture, const QelDrawBuffer& view, bool isLeftEye) {
    ForEachRow(picture, view, [&](uint8_t* to, const uint8_t* from, int y) {
        if (IsRowOfEye(y, isLeftEye)) std::copy_n(from, kChannels * WidthOf(picture.tileRect), to);
    });
}

void QelTakeAlioscopyColors(QelDrawBuffer& picture, const QelDrawBuffer& view, int number) {
    const uint16_t* places = view.channelPositions;
    const QelRect& tile = picture.tileRect;
    ForEachRow(picture, view, [&](uint8_t* to, const uint8_t* from, int y) {
        for (int x = tile.left; x < tile.right; x++, to += kChannels, from += kChannels) {
            const int alpha = from[places[kAlpha]];
            for (int color = 0; color < kColors; color++) {
                if (GetAlioscopyView(x, y, color) != number) continue;
                to[places[color]] = uint8_t((from[places[color]] * alpha + kOpaque / 2) / kOpaque);
                to[places[kAlpha]] += uint8_t((alpha + kColors / 2) / kColors);
            }
        }
    });
    if (number == kAlioscopyViews - 1) ShareAlphaOfColors(picture, places);
}

void QelTakeLensColumns(QelDrawBuffer& picture, const QelDrawBuffer& view, int number, int count) {
    const int alpha = view.channelPositions[kAlpha];
    const int width = WidthOf(picture.tileRect);
    const int padding = picture.tileRect.left - view.tileRect.left;
    const auto takeMean = [&](uint8_t* to, const uint8_t* from) {
        int sums[kChannels] = {}, opacity = 0;
        for (int i = 0; i < count; i++, from += kChannels) {
            for (int channel = 0; channel < kChannels; channel++)
                sums[channel] += from[channel] * from[alpha];
            opacity += from[alpha];
        }
        for (int channel = 0; channel < kChannels; channel++)
            to[channel] = uint8_t(opacity ? (sums[channel] + opacity / 2) / opacity : 0);
        to[alpha] = uint8_t((opacity + count / 2) / count);
    };
    ForEachRow(picture, view, [&](uint8_t* to, const uint8_t* from, int) {
        for (int lens = 0; lens + count <= WidthOf(view.tileRect); lens += count)
            if (const int x = lens + number - padding; x >= 0 && x < width)
                takeMean(to + kChannels * x, from + kChannels * lens);
    });
}

void QelTakeStrip(QelDrawBuffer& picture, const QelDrawBuffer& view, int firstColumn,
                  bool mirrored) {
    const int width = std::min(WidthOf(view.tileRect), WidthOf(picture.tileRect) - firstColumn);
    ForEachRow(picture, view, [&](uint8_t* to, const uint8_t* from, int) {
        to += kChannels * firstColumn;
        for (int x = 0; x < width; x++)
            std::memcpy(to + kChannels * x, from + kChannels * (mirrored ? width - 1 - x : x),
                        kChannels);
    });
}
