#include "stereo/QelViewPictures.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "scene/textures/QelTextureRequests.h"

namespace {

constexpr int64_t kLargestSide = 1 << 16;

// The host holds small pictures for the engine. For a large one it gets room to fill, which is kept
// from view to view.
class LargePictures {
public:
    // Null for a small picture.
    uint8_t* RoomFor(const QelTextureRequest& request) {
        constexpr uint64_t kLargestOfHost = 4 << 20, kSpare = 1024; // bytes
        const std::optional<QelTextureSize> size = QelCallGetTextureSize(request);
        if (!size || size->bytes <= kLargestOfHost) return nullptr;
        // The part that is asked for is cut from the whole, however large that is.
        const QelImageSize& whole = size->response.wholeSize;
        const uint64_t pixelBytes = uint64_t(request.fExactBitDepth) / 8 * 4;
        const uint64_t needed =
            std::max(size->bytes, uint64_t(whole.width) * uint64_t(whole.height) * pixelBytes) +
            kSpare;
        if (fSize < needed) fRoom = std::make_unique_for_overwrite<uint8_t[]>(needed);
        fSize = std::max(fSize, needed);
        return fRoom.get();
    }

private:
    std::unique_ptr<uint8_t[]> fRoom;
    uint64_t fSize = 0;
};

// The host's pixels are valid until the next request only.
QelSharedPicture Copy(const QelDrawBuffer& host, int bitsPerChannel, int wantedWidth) {
    const QelRect& rect = host.tileRect;
    const int64_t width = int64_t(rect.right) - rect.left, height = int64_t(rect.bottom) - rect.top;
    const int64_t pixelBytes = bitsPerChannel / 8 * 4;
    const int64_t rowBytes = std::llabs(host.rowBytes);
    if (!host.pixels || host.bitsPerPixel != bitsPerChannel || width < 1 || height < 1 ||
        width > kLargestSide || height > kLargestSide || rowBytes < width * pixelBytes)
        return nullptr;

    // Bytes come in OpenGL's order of rows, also where the sign doesn't tell.
    const bool isBottomUp = bitsPerChannel == 8 || host.rowBytes < 0;
    const auto picture = std::make_shared<QelViewPicture>(wantedWidth ? wantedWidth : int(width),
                                                          int(height), bitsPerChannel);
    const size_t copied = size_t(std::min<int64_t>(width, picture->width) * pixelBytes);
    for (int64_t y = 0; y < height; ++y) {
        const uint8_t* from = host.pixels + (isBottomUp ? height - 1 - y : y) * rowBytes;
        uint8_t* to = picture->pixels.data() + size_t(y) * picture->RowBytes();
        std::memcpy(to, from, copied);
        for (size_t at = copied; at < picture->RowBytes(); at += size_t(pixelBytes))
            std::memcpy(to + at, to + at - pixelBytes, size_t(pixelBytes));
    }
    return picture;
}

} // namespace

QelViewPicture::QelViewPicture(int width, int height, int bitsPerChannel)
    : width(width), height(height), bitsPerChannel(bitsPerChannel) {
    pixels.resize(RowBytes() * size_t(height));
}

std::optional<std::vector<QelSharedPicture>> QelLoadViewPictures(
    const std::vector<QelTextureKey>& keys, const QelRenderState& state, int bitsPerChannel,
    int level) {
    QelLogPrint("INTERPOLATOR: Cache check, found %d source images. \n", int(keys.size()));
    if (bitsPerChannel == 32) QelLogPrint("Raytracer requesting 32-bit pixels...\n");
    std::vector<QelSharedPicture> pictures;
    LargePictures large;
    for (const QelTextureKey& key : keys) {
        const QelTextureRequest request =
            QelBuildTextureRequest(key, &state, bitsPerChannel, level);
        const auto response = QelCallGetTexture(request, large.RoomFor(request));
        if (!QEL_ASSERT(response, "Failed to load texture from Quillmere.")) return std::nullopt;
        const int width = pictures.empty() ? 0 : pictures.front()->width;
        QelSharedPicture picture = Copy(response->textureBuffer, bitsPerChannel, width);
        const bool fits =
            picture && (pictures.empty() || picture->height == pictures.front()->height);
        QEL_ASSERT(fits, "The host's picture has another format or height than the first");
        if (!fits) return std::nullopt;
        pictures.push_back(std::move(picture));
    }
    return pictures;
}
