#include "gl/volume/QelVolumeImages.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <limits>

namespace {

constexpr size_t kChannels = 4;

template <typename Channel>
constexpr Channel kOpaque = std::numeric_limits<Channel>::max();

// The host's image may be grey, grey with alpha, or in colour with or without it.
template <typename Channel>
void CopyTexel(const Channel* from, int fromChannels, Channel* to, int toChannels) {
    if (toChannels == 1) {
        to[0] = fromChannels < 3 ? from[0] : std::max({from[0], from[1], from[2]});
        return;
    }
    for (int i = 0; i < 3; ++i)
        to[i] = from[fromChannels < 3 ? 0 : i];
    to[3] = fromChannels > 3 ? from[3] : kOpaque<Channel>;
}

template <typename Channel>
QelVolumeSlice MakeSlice(const QelDrawBuffer& image, int width, int height, int channels) {
    const int64_t sourceWidth = image.sceneSize.width, sourceHeight = image.sceneSize.height;
    const int64_t rowBytes = std::abs(int64_t(image.rowBytes));
    const int64_t texelsBytes = sourceWidth * int64_t(sizeof(Channel));
    if (!image.pixels || sourceWidth < 1 || sourceHeight < 1 || rowBytes < texelsBytes) return {};
    const int step = int(std::min<int64_t>(rowBytes / texelsBytes, kChannels));

    const size_t sliceRow = size_t(width) * size_t(channels) * sizeof(Channel);
    QelVolumeSlice slice = {std::vector<uint8_t>(size_t(height) * sliceRow), sizeof(Channel)};
    for (int y = 0; y < height; ++y) {
        const int64_t fromBottom = y * sourceHeight / height;
        const int64_t row = image.rowBytes < 0 ? fromBottom : sourceHeight - 1 - fromBottom;
        const auto* from = reinterpret_cast<const Channel*>(image.pixels + row * rowBytes);
        auto* to = reinterpret_cast<Channel*>(slice.bytes.data() + size_t(y) * sliceRow);
        if (sourceWidth == width && step == channels) {
            memcpy(to, from, sliceRow);
            continue;
        }
        for (int64_t x = 0; x < width; ++x, to += channels)
            CopyTexel(from + x * sourceWidth / width * step, step, to, channels);
    }
    return slice;
}

template <typename Channel>
void ClearBorder(std::span<Channel> rgba, int width, QelVolumeBorder border) {
    if (width < 1) return;
    const size_t columns = size_t(width), rows = rgba.size() / kChannels / columns;
    for (size_t i = 0; i < rows * columns; ++i) {
        const std::span<Channel> texel = rgba.subspan(i * kChannels, kChannels);
        const size_t x = i % columns, y = i / columns;
        const bool isBorder = x == 0 || y == 0 || x + 1 == columns || y + 1 == rows;
        if (texel[3] == 0)
            std::ranges::fill(texel, Channel{0});
        else if (isBorder && border == QelVolumeBorder::kClear)
            texel[3] = 0;
        else if (isBorder)
            std::ranges::for_each(texel, [](Channel& channel) { channel /= 2; });
    }
}

} // namespace

bool QelVolumeSlice::HasClearPlaces() const {
    const size_t texelBytes = kChannels * size_t(bytesPerChannel);
    for (size_t end = texelBytes; end <= bytes.size(); end += texelBytes)
        for (int byte = 1; byte <= bytesPerChannel; ++byte)
            if (bytes[end - size_t(byte)] < kOpaque<uint8_t>) return true;
    return false;
}

QelVolumeSlice QelMakeVolumeSlice(const QelDrawBuffer& image, int width, int height, int channels) {
    if (image.bitsPerPixel == 8) return MakeSlice<uint8_t>(image, width, height, channels);
    if (image.bitsPerPixel == 16) return MakeSlice<uint16_t>(image, width, height, channels);
    return {};
}

void QelClearImageBorderAlpha(std::span<uint8_t> rgba, int width, QelVolumeBorder border) {
    ClearBorder(rgba, width, border);
}

void QelClearImageBorderAlpha(std::span<uint16_t> rgba, int width, QelVolumeBorder border) {
    ClearBorder(rgba, width, border);
}

std::vector<uint8_t> QelExtractAlphaChannel(std::span<const uint8_t> rgba) {
    std::vector<uint8_t> alphas(rgba.size() / kChannels);
    for (size_t i = 0; i < alphas.size(); ++i)
        alphas[i] = rgba[i * kChannels + 3];
    return alphas;
}
