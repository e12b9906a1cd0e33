#include "gl/textures/QelHostImage.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/QelAssert.h"
#include "math/shapes/QelRectangle.h"
#include "scene/textures/QelTextureRequests.h"

namespace {

QelRect PartOf(const QelDrawBuffer& buffer) {
    const QelRect& tile = buffer.tileRect;
    if (tile.right || tile.bottom) return tile;
    return {0, 0, buffer.sceneSize.height, buffer.sceneSize.width};
}

// One pixel with `channels` bytes as blue, green, red and alpha.
void WidenPixel(const uint8_t* from, int64_t channels, uint8_t* to) {
    if (channels >= 3) {
        std::memcpy(to, from, 3);
        to[3] = channels > 3 ? from[3] : 255;
    } else {
        std::memset(to, from[0], 3);
        to[3] = channels == 2 ? from[1] : 255;
    }
}

void CopyPixels(const QelDrawBuffer& buffer, int64_t stride, int64_t channels, bool topFirst,
                QelHostImage* image) {
    image->copy =
        std::make_unique_for_overwrite<uint8_t[]>(4 * size_t(image->width) * size_t(image->height));
    uint8_t* to = image->copy.get();
    for (int row = 0; row < image->height; ++row) {
        const uint8_t* from = buffer.pixels + stride * (topFirst ? image->height - 1 - row : row);
        for (int column = 0; column < image->width; ++column, from += channels, to += 4)
            WidenPixel(from, channels, to);
    }
    image->pixels = image->copy.get();
    image->rowPixels = image->width;
}

} // namespace

std::optional<QelHostImage> QelReadHostImage(const QelDrawBuffer& buffer) {
    const QelRect part = PartOf(buffer);
    const QelImageSize whole = buffer.sceneSize;
    const bool isInside = part.left >= 0 && part.top >= 0 && part.left < part.right &&
                          part.top < part.bottom && part.right <= whole.width &&
                          part.bottom <= whole.height;
    QEL_ASSERT(isInside && buffer.bitsPerPixel == 8,
               "The host's image doesn't match its description");
    if (!isInside || buffer.bitsPerPixel != 8 || !buffer.pixels) return std::nullopt;

    QelHostImage image;
    image.width = WidthOf(part);
    image.height = HeightOf(part);
    image.x = part.left;
    image.y = whole.height - part.bottom;
    image.wholeSize = whole;
    const int64_t stride = std::abs(int64_t(buffer.rowBytes));
    const int64_t channels = stride / image.width;
    if (channels < 1) return std::nullopt;

    const bool topFirst = buffer.rowBytes > 0;
    if (channels < 4 || stride % 4 || topFirst) {
        CopyPixels(buffer, stride, std::min<int64_t>(channels, 4), topFirst, &image);
    } else {
        image.pixels = buffer.pixels;
        image.rowPixels = int(stride / 4);
    }
    return image;
}

void QelPreservePixels(QelHostImage* image) {
    if (image->copy) return;
    const size_t rowBytes = 4 * size_t(image->width);
    image->copy = std::make_unique_for_overwrite<uint8_t[]>(rowBytes * size_t(image->height));
    for (int row = 0; row < image->height; ++row)
        std::memcpy(&image->copy[rowBytes * size_t(row)], image->Row(row), rowBytes);
    image->pixels = image->copy.get();
    image->rowPixels = image->width;
}

std::optional<QelHostImage> QelFetchHostImage(const QelTextureRequest& request) {
    std::optional<QelTextureResponse> response = QelCallGetTexture(request);
    if (!response) return std::nullopt;
    QelDrawBuffer& buffer = response->textureBuffer;
    // Strips and rectangles come with their lowest row first, though the buffer doesn't say so.
    const bool isPart = request.isSubRect || request.horizontalSubRects > 1;
    if (isPart) buffer.rowBytes = -std::abs(buffer.rowBytes);
    return QelReadHostImage(buffer);
}
