// The host's pictures of a scene from several viewpoints, in the size and bit depth that the caller
// needs.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "records/QelRenderState.h"
#include "records/QelTextureKey.h"

// Four channels for each pixel, rows packed, the top row first.
struct QelViewPicture {
    QelViewPicture(int width, int height, int bitsPerChannel);

    size_t RowBytes() const { return size_t(width) * PixelBytes(); }
    size_t PixelBytes() const { return size_t(bitsPerChannel) / 8 * 4; }

    int width, height;
    int bitsPerChannel; // 8, or 32 for floats
    std::vector<uint8_t> pixels;
};
using QelSharedPicture = std::shared_ptr<const QelViewPicture>;

// One for each key, all as wide as the first: the host's strips may differ by a column, which is
// repeated or left out at the right. Nothing when the host lacks one of them.
std::optional<std::vector<QelSharedPicture>> QelLoadViewPictures(
    const std::vector<QelTextureKey>& keys, const QelRenderState& state, int bitsPerChannel,
    int level);
