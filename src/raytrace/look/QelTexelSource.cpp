#include "raytrace/look/QelTexelSource.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "base/QelLog.h"
#include "math/shapes/QelRectangle.h"
#include "platform/gl/QelHostCall.h"
#include "records/QelDrawBuffer.h"

namespace {

constexpr char kOtherPart[] =
    "The host delivers another part or size than it was asked for of texture";

int32_t ToPixels(float fraction, int32_t size) {
    return int32_t(std::lround(double(fraction) * size));
}

// A block in which the pixels of `part` stand in their places, and those at its edge beyond them.
std::vector<uint8_t> Complete(const QelRect& wanted, const QelRect& part, const uint8_t* pixels,
                              int32_t rowBytes, size_t pixelBytes) {
    std::vector<uint8_t> block;
    block.reserve(pixelBytes * WidthOf(wanted) * HeightOf(wanted));
    for (int32_t y = wanted.top; y < wanted.bottom; ++y) {
        const int32_t row = std::clamp(y, part.top, part.bottom - 1) - part.top;
        for (int32_t x = wanted.left; x < wanted.right; ++x) {
            const int32_t column = std::clamp(x, part.left, part.right - 1) - part.left;
            const uint8_t* pixel = pixels + ptrdiff_t(row) * rowBytes + column * pixelBytes;
            block.insert(block.end(), pixel, pixel + pixelBytes);
        }
    }
    return block;
}

} // namespace

QelTexelSource::QelTexelSource(std::shared_ptr<QelTextureHost> host, const QelTextureKey& key,
                               const QelTexelFormat& format,
                               const QelInterpolatedTextureKey* between)
    : fHost(std::move(host)),
      fKey(key),
      fFormat(format),
      fArea{0, 0, format.documentHeight, format.documentWidth} {
    if (!key.isSubRect) return;
    fArea.left = ToPixels(key.uRange[0], format.documentWidth);
    fArea.top = ToPixels(key.vRange[0], format.documentHeight);
    fArea.right = fArea.left + ToPixels(key.uRange[1] - key.uRange[0], format.documentWidth);
    fArea.bottom = fArea.top + ToPixels(key.vRange[1] - key.vRange[0], format.documentHeight);
    if (!between) return;
    fBetween = *between;
    fArea = {0, 0, Height(), Width()};
    fFormat.documentHeight = fArea.bottom;
    fFormat.documentWidth = fArea.right;
}

bool QelTexelSource::GetPixels(QelDrawBuffer* buffer) const {
    const bool delivered =
        fBetween
            ? fHost->inBetween && fHost->inBetween->GetPixels(*fBetween, buffer)
            : fHost->getPixels && QelCallHost(fHost->getPixels, &fKey, buffer, fHost->appData) == 0;
    if (!delivered || !buffer->pixels) TellFailure("The host doesn't deliver texture");
    return delivered && buffer->pixels;
}

void QelTexelSource::TellFailure(const char* what) const {
    if (!fFailureIsTold.test_and_set())
        QelLogPrint("\tZYN: ERROR: %s %d '%s'\n", what, fKey.fQuillmereID, fKey.name);
}

QelDrawBuffer QelTexelSource::MakeRequest(int32_t width) const {
    QelDrawBuffer buffer = {};
    buffer.sceneSize = {fFormat.documentHeight, fFormat.documentWidth};
    buffer.bitsPerPixel = fFormat.bitsPerChannel;
    buffer.rowBytes = width * fFormat.BytesPerPixel();
    buffer.rawData = fHost->wantsRawData;
    for (uint16_t channel = 0; channel < 4; ++channel)
        buffer.channelPositions[channel] = channel;
    return buffer;
}

const uint8_t* QelTexelSource::Fetch(const QelRect& wanted, QelRect* part,
                                     int32_t* rowBytes) const {
    const QelRect asked = {std::max(wanted.top, 0), std::max(wanted.left, 0),
                           std::min(wanted.bottom, fFormat.documentHeight),
                           std::min(wanted.right, fFormat.documentWidth)};
    const int32_t width = WidthOf(asked);
    if (width < 1 || asked.bottom <= asked.top) return nullptr;

    QelDrawBuffer buffer = MakeRequest(width);
    buffer.tileRect = asked;
    if (!GetPixels(&buffer)) return nullptr;

    // The host may deliver less than it was asked for.
    const QelRect& given = buffer.tileRect;
    const bool fits = given.top >= asked.top && given.left >= asked.left &&
                      given.bottom <= asked.bottom && given.right <= asked.right &&
                      given.top < given.bottom && given.left < given.right;
    const int64_t bytes = int64_t(WidthOf(given)) * fFormat.BytesPerPixel();
    if (!fits || std::abs(int64_t(buffer.rowBytes)) < bytes) {
        TellFailure(kOtherPart);
        return nullptr;
    }
    *part = given;
    *rowBytes = buffer.rowBytes;
    // With rows from the bottom up, the lowest address is the last row's.
    return buffer.rowBytes > 0 ? buffer.pixels
                               : buffer.pixels - ptrdiff_t(HeightOf(given) - 1) * buffer.rowBytes;
}

bool QelTexelSource::makesLevel(int32_t width, int32_t height) const {
    constexpr int64_t kMostPixels = 2048 * 2048;
    return fFormat.mayBeShrunk && !fKey.isSubRect && !fBetween &&
           int64_t(width) * height <= kMostPixels;
}

// A host that answers with another size than it was asked for delivers nothing of use.
void QelTexelSource::LoadLevel(const ZYN::TextureRequest& request,
                               ZYN::ITexture2D::ICallbackHandler* handler) const {
    const QelImageSize size = {request.mnHeight, request.mnWidth};
    QelDrawBuffer buffer = MakeRequest(size.width);
    buffer.sceneSize = size;
    if (!GetPixels(&buffer)) return;
    const QelRect& given = buffer.tileRect;
    const bool isWhole =
        (!given.right && !given.bottom) ||
        (!given.left && !given.top && given.right == size.width && given.bottom == size.height);
    const int32_t pixelBytes = fFormat.BytesPerPixel();
    const bool fits = isWhole && buffer.sceneSize.width == size.width &&
                      buffer.sceneSize.height == size.height &&
                      std::abs(int64_t(buffer.rowBytes)) >= int64_t(size.width) * pixelBytes;
    if (!fits) return TellFailure(kOtherPart);
    // The lowest row comes first, which has the lowest address if rows go from the bottom up.
    const uint8_t* lowestRow = buffer.rowBytes < 0
                                   ? buffer.pixels
                                   : buffer.pixels + ptrdiff_t(size.height - 1) * buffer.rowBytes;
    handler->setPixels(pixelBytes, -buffer.rowBytes, lowestRow);
}

bool QelTexelSource::loadRegion(const ZYN::TextureRequest& request,
                                ZYN::ITexture2D::ICallbackHandler* handler, bool onlyAsks) {
    if (onlyAsks) return false;
    if (request.mnLevel > 0) {
        LoadLevel(request, handler);
        return false;
    }

    // The ray tracer counts rows from the bottom.
    QelRect wanted;
    wanted.bottom = fArea.bottom - request.mnY;
    wanted.top = wanted.bottom - request.mnHeight;
    wanted.left = fArea.left + request.mnX;
    wanted.right = wanted.left + request.mnWidth;

    const int32_t pixelBytes = fFormat.BytesPerPixel();
    QelRect part;
    int32_t rowBytes = 0;
    const uint8_t* pixels = Fetch(wanted, &part, &rowBytes);
    if (!pixels) {
        fHost->incomplete.insert(fKey.fQuillmereID);
        const std::vector<uint8_t> black(size_t(pixelBytes) * request.mnWidth);
        handler->setPixels(pixelBytes, 0, black.data());
        return false;
    }
    if (!memcmp(&part, &wanted, sizeof part)) {
        const uint8_t* lowestRow = pixels + ptrdiff_t(request.mnHeight - 1) * rowBytes;
        handler->setPixels(pixelBytes, -rowBytes, lowestRow);
        return false;
    }
    const std::vector<uint8_t> block = Complete(wanted, part, pixels, rowBytes, pixelBytes);
    const int32_t blockRow = pixelBytes * request.mnWidth;
    handler->setPixels(pixelBytes, -blockRow,
                       block.data() + size_t(request.mnHeight - 1) * blockRow);
    return false;
}
