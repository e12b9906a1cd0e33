#include "engine/pixels/QelMixViews.h"

#include <algorithm>
#include <cstring>

#include "math/shapes/QelRectangle.h"
#include "scene/frame/QelPixelViews.h"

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

// The three colours of a pixel come from views with an opacity of their own each.
void ShareOpacity(QelDrawBuffer& picture, const uint16_t* places, const uint8_t* opacities) {
    ForEachRow(picture, picture, [&](uint8_t* to, const uint8_t*, int) {
        for (int x = 0; x < WidthOf(picture.tileRect); x++, to += kChannels, opacities += kColors) {
            float colors[kColors], sum = 0;
            for (int color = 0; color < kColors; color++) {
                colors[color] = float(to[places[color]] * opacities[color]) / kOpaque;
                sum += opacities[color];
            }
            const float mixed = QelMixOpacities(sum, *std::ranges::max_element(colors));
            const float scale = mixed > 0 ? kOpaque / mixed : 0;
            for (int color = 0; color < kColors; color++)
                to[places[color]] = uint8_t(std::min(colors[color] * scale + 0.5f, float(kOpaque)));
            to[places[kAlpha]] = uint8_t(std::min(mixed + 0.5f, float(kOpaque)));
        }
    });
}

} // namespace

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
        if (QelGetViewOfRow(y) == int(isLeftEye))
            std::copy_n(from, kChannels * WidthOf(picture.tileRect), to);
    });
}

void QelTakeAlioscopyColors(QelDrawBuffer& picture, const QelDrawBuffer& view, int number,
                            std::vector<uint8_t>& opacities) {
    const uint16_t* places = view.channelPositions;
    const QelRect& tile = picture.tileRect;
    opacities.resize(size_t(kColors) * size_t(WidthOf(tile)) * size_t(HeightOf(tile)));
    uint8_t* opacity = opacities.data();
    ForEachRow(picture, view, [&](uint8_t* to, const uint8_t* from, int y) {
        for (int x = tile.left; x < tile.right; x++, to += kChannels, from += kChannels) {
            for (int color = 0; color < kColors; color++, opacity++) {
                if (QelGetViewOfColor(x, y, color) != number) continue;
                to[places[color]] = from[places[color]];
                *opacity = from[places[kAlpha]];
            }
        }
    });
    if (number == kAlioscopyViews - 1) ShareOpacity(picture, places, opacities.data());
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
