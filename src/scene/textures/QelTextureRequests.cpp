#include "scene/textures/QelTextureRequests.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelDumps.h"
#include "base/QelLog.h"
#include "math/QelScalar.h"
#include "math/shapes/QelRectangle.h"
#include "platform/gl/QelHostCall.h"
#include "records/QelMapType.h"
#include "records/QelRenderState.h"

namespace {

constexpr int32_t kNoTexture = -1;
constexpr int32_t kLargestTexture = 16384;
constexpr int32_t kSmallestTexture = 4;
constexpr int32_t kMostStrips = 33;

bool HasTextureFunctions(const QelRenderState* renderState) {
    if (renderState && renderState->getTextureSizeFunction && renderState->getTextureFunction)
        return true;
    QelLogPrint("Engine ERROR: Texture function callbacks are NULL!\n");
    return false;
}

bool IsWholeImage(const QelRect& tile) {
    return !tile.top && !tile.left && !tile.bottom && !tile.right;
}

bool IsStripRequest(const QelTextureRequest& request) {
    return request.horizontalSubRects > 1 || request.verticalSubRects > 1;
}

// The number of strips along one side. 0 means that it isn't divided.
int32_t StripCount(int32_t strips) {
    QEL_ASSERT(strips <= kMostStrips, "Bad subrect texture request data!", strips);
    return std::max(strips, 1);
}

int32_t StripSize(int32_t whole, int32_t strips) {
    return std::max(int32_t(QelRound(float(whole) / float(StripCount(strips)))), 1);
}

// The host's fraction may be any value.
int32_t PixelAt(int32_t size, float fraction) {
    return fraction > 0 ? int32_t(QelRound(float(size) * std::min(fraction, 1.0f))) : 0;
}

// A part that is narrower than a pixel has the one that it lies in, as in small mip levels.
std::pair<int32_t, int32_t> PixelsBetween(int32_t size, const float (&range)[2]) {
    const int32_t begin = PixelAt(size, range[0]), end = PixelAt(size, range[1]);
    if (begin != end || !(range[0] < range[1])) return {begin, end};
    const int32_t pixel =
        std::min(int32_t(float(size) * std::clamp(range[0], 0.0f, 1.0f)), size - 1);
    return {pixel, pixel + 1};
}

int32_t Halve(int32_t size, int times) { return size >> std::clamp(times, 0, 31); }

int32_t RowBytes(const QelDrawBuffer& buffer, int64_t pixels, int32_t channels) {
    return int32_t(buffer.bitsPerPixel / 8 * pixels * channels);
}

constexpr int32_t kFewestBits = 8; // an image with fewer comes as one channel of 8

int32_t CountChannels(const QelDrawBuffer& buffer, bool keepTwoChannels) {
    if (buffer.bitsPerPixel < kFewestBits) return 1;
    const int64_t bytesPerChannel = buffer.bitsPerPixel / 8;
    const int64_t channels =
        std::abs(int64_t(buffer.rowBytes)) / (bytesPerChannel * buffer.sceneSize.width);
    return channels == 2 && !keepTwoChannels ? 1 : int32_t(channels);
}

// The requested size along one side, given the available one.
int32_t WantedSize(int64_t size, int32_t largest, int32_t divisor, bool roundToPowerOfTwo) {
    if (roundToPowerOfTwo) size = int64_t(std::bit_ceil(uint64_t(std::max<int64_t>(size, 1))));
    return std::max(int32_t(std::min<int64_t>(size, largest) / divisor), kSmallestTexture);
}

// The size of an image at a mip level.
QelImageSize AtMipLevel(const QelImageSize& size, int level) {
    return {std::max(Halve(size.height, level), 1), std::max(Halve(size.width, level), 1)};
}

struct PixelRange {
    int32_t begin, end;
};

// The pixels of the level affected by painted ones.
PixelRange AtMipLevel(const PixelRange& painted, int32_t sizeOfLevel, int level) {
    return {std::min(Halve(painted.begin, level), sizeOfLevel - 1),
            std::min(Halve(painted.end - 1, level) + 1, sizeOfLevel)};
}

QelRect AtMipLevel(const QelRect& painted, const QelImageSize& sizeOfLevel, int level) {
    const PixelRange rows =
        AtMipLevel(PixelRange{painted.top, painted.bottom}, sizeOfLevel.height, level);
    const PixelRange columns =
        AtMipLevel(PixelRange{painted.left, painted.right}, sizeOfLevel.width, level);
    return {rows.begin, columns.begin, rows.end, columns.end};
}

struct ChannelOrder {
    uint16_t positions[4];
};

// The places that aren't used keep those of `before`.
ChannelOrder OrderChannels(const QelTextureRequest& request, int32_t channelCount,
                           const ChannelOrder& before) {
    constexpr ChannelOrder kBlueFirst = {2, 1, 0, 3}, kRedFirst = {0, 1, 2, 3},
                           kAlphaFirst = {3, 0, 1, 2};
    ChannelOrder order = before;
    switch (channelCount) {
        case 1:
            order.positions[0] = 0;
            return order;
        case 2:
            order.positions[0] = request.alphaFirst ? 1 : 0;
            order.positions[1] = request.alphaFirst ? 0 : 1;
            return order;
        case 4:
            if (request.alphaFirst) return kAlphaFirst;
            return request.fExactBitDepth == 32 ? kRedFirst : kBlueFirst;
        default:
            QelLogPrint(
                "!!!!!!!!!!!!!!!!! BAD NUMBER OF CHANNELS IN THE IMAGE - %d "
                "!!!!!!!!!!!!!!!!!!\n",
                channelCount);
            return order;
    }
}

// The part of the image that the host should deliver; empty for all of it.
QelRect ChooseTile(const QelTextureRequest& request, const QelTextureResponse& available) {
    const QelRect& painted = available.textureBuffer.tileRect;
    if (request.forceFullUpdate) {
        QelLogPrint("--- Forcing full texture update!\n");
        return {};
    }
    if (request.mipLevel <= 0 || IsWholeImage(painted)) return painted;
    return AtMipLevel(painted, AtMipLevel(available.wholeSize, request.mipLevel), request.mipLevel);
}

bool IsRawData(const QelTextureRequest& request) {
    return request.rawDataFlag || request.mapSlot == QelBumpMap ||
           request.mapSlot == QelOpacityMap || request.mapSlot == QelNormalMap;
}

// The pixels that the host should deliver, of those that it has.
QelTextureResponse DescribePixels(const QelTextureRequest& request,
                                  const QelTextureResponse& available, void* ownBuffer) {
    QelTextureResponse wanted = available;
    QelDrawBuffer& buffer = wanted.textureBuffer;
    if (request.expandToFourChannels) wanted.channelCount = 4;
    if (request.mipLevel > 0) buffer.sceneSize = AtMipLevel(buffer.sceneSize, request.mipLevel);
    buffer.tileRect = ChooseTile(request, available);
    if (!request.keepChannelPositions) {
        ChannelOrder order;
        std::ranges::copy(buffer.channelPositions, order.positions);
        order = OrderChannels(request, wanted.channelCount, order);
        std::ranges::copy(order.positions, buffer.channelPositions);
    }
    if (request.fExactBitDepth > 0) {
        QEL_ASSERT(request.fExactBitDepth == 8 || request.fExactBitDepth == 32,
                   "Bad bit depth in texture request. No guarantees.", request.fExactBitDepth);
        buffer.bitsPerPixel = request.fExactBitDepth;
    }
    const QelRect& tile = buffer.tileRect;
    const int64_t rowWidth =
        tile.right || tile.bottom ? int64_t(tile.right) - tile.left : buffer.sceneSize.width;
    buffer.rowBytes =
        RowBytes(buffer, request.topDownRows ? rowWidth : -rowWidth, wanted.channelCount);
    buffer.rawData = IsRawData(request);
    buffer.engineBuffer = ownBuffer != nullptr;
    if (ownBuffer) buffer.pixels = static_cast<uint8_t*>(ownBuffer);
    return wanted;
}

// The host's answer to a description of pixels; none if it can't deliver them.
std::optional<QelDrawBuffer> CallHost(const QelRenderState& renderState, const QelTextureKey& key,
                                      QelDrawBuffer buffer, void* appData) {
    if (const int error = QelCallHost(renderState.getTextureFunction, &key, &buffer, appData)) {
        QelLogPrint(
            "ERROR: Error %d returned from texture request callback!\n\tlayer '%s', %d x %d\n",
            error, key.name, buffer.sceneSize.width, buffer.sceneSize.height);
        return std::nullopt;
    }
    if (!QEL_ASSERT(buffer.pixels, "The host delivered no pixels")) return std::nullopt;
    return buffer;
}

QelDrawBuffer DescribeStrip(const QelTextureRequest& request, const QelTextureResponse& wanted) {
    QelDrawBuffer strip = wanted.textureBuffer;
    if (!IsWholeImage(strip.tileRect)) return strip;
    const QelImageSize whole = AtMipLevel(wanted.wholeSize, request.mipLevel);
    const int32_t strips = StripCount(request.horizontalSubRects);
    const auto edge = [&](int64_t number) {
        return int32_t(QelRound(float(whole.width * number) / float(strips)));
    };
    strip.tileRect = {0, edge(request.subRectIndex), whole.height,
                      edge(int64_t(request.subRectIndex) + 1)};
    const int64_t width = int64_t(strip.tileRect.right) - strip.tileRect.left;
    strip.rowBytes = RowBytes(strip, -width, wanted.channelCount);
    const float scale = float(strip.sceneSize.width) / float(wanted.stripSize.width);
    strip.sceneSize.width = int32_t(QelRound(float(wanted.wholeSize.width) * scale));
    return strip;
}

QelDrawBuffer DescribeRectangle(const QelTextureRequest& request,
                                const QelTextureResponse& wanted) {
    const QelImageSize whole = AtMipLevel(wanted.wholeSize, request.mipLevel);
    float v[] = {request.vRange[0], request.vRange[1]};
    if (request.flippedV && v[1] < v[0]) std::swap(v[0], v[1]);
    const auto [top, bottom] = PixelsBetween(whole.height, v);
    const auto [left, right] = PixelsBetween(whole.width, request.uRange);
    QEL_ASSERT(bottom > top, "Bad result texture rect vertical dimensions!", top, bottom);
    QEL_ASSERT(right > left, "Bad result texture rect horizontal dimensions!", left, right);

    QelDrawBuffer rectangle = wanted.textureBuffer;
    rectangle.tileRect = {top, left, bottom, right};
    const int64_t width = right - left;
    rectangle.rowBytes =
        RowBytes(rectangle, request.flippedV ? width : -width, wanted.channelCount);
    rectangle.sceneSize = whole;
    return rectangle;
}

// What the host is asked for: all that is wanted, or the part of it that the request names.
QelDrawBuffer DescribePart(const QelTextureRequest& request, const QelTextureResponse& wanted) {
    if (!IsStripRequest(request) && !request.isSubRect) return wanted.textureBuffer;
    QelLogPrint("Adjusting Draw Buffer For SubRect Requests. U range : [%f %f], V range: [%f %f]\n",
                request.uRange[0], request.uRange[1], request.vRange[0], request.vRange[1]);
    const QelDrawBuffer part = IsStripRequest(request) ? DescribeStrip(request, wanted)
                                                       : DescribeRectangle(request, wanted);
    QelLogRect("requestBuffer.tileRect", part.tileRect);
    QelLogPrint("requestBuffer.sceneSize: %d x %d \n ", part.sceneSize.width,
                part.sceneSize.height);
    return part;
}

// Turns a part of a texture into an image of its own with packed rows.
QelTextureResponse DescribeDelivered(const QelTextureRequest& request,
                                     const QelTextureResponse& wanted,
                                     const QelDrawBuffer& delivered) {
    QelTextureResponse response = wanted;
    QelDrawBuffer& buffer = response.textureBuffer = delivered;
    QelRect& tile = buffer.tileRect;
    if (!IsWholeImage(tile) && (IsStripRequest(request) || request.isSubRect)) {
        if (!IsStripRequest(request)) {
            buffer.sceneSize.height = tile.bottom = HeightOf(tile);
            tile.top = 0;
        }
        buffer.sceneSize.width = tile.right = WidthOf(tile);
        tile.left = 0;
        // The host may deliver fewer channels than requested.
        const int32_t oneChannel = std::max(RowBytes(buffer, buffer.sceneSize.width, 1), 1);
        response.channelCount =
            std::min(wanted.channelCount, std::abs(buffer.rowBytes) / oneChannel);
        buffer.rowBytes = RowBytes(buffer, buffer.sceneSize.width, response.channelCount);
    }
    if (!tile.right) tile.right = buffer.sceneSize.width;
    if (!tile.bottom) tile.bottom = buffer.sceneSize.height;
    return response;
}

} // namespace

QelTextureRequest QelBuildTextureRequest(const QelTextureKey& key,
                                         const QelRenderState* renderState, int bitDepth,
                                         int mipLevel) {
    QelTextureRequest request = {};
    request.key = key;
    request.renderState = renderState;
    request.expandToFourChannels = 1;
    request.maxBitsPerChannel = request.fExactBitDepth = int16_t(bitDepth);
    request.maxTexWidth = request.maxTexHeight = kLargestTexture;
    request.widthDivisor = request.heightDivisor = 1;
    request.rawDataFlag = renderState && renderState->textureRequestFlag;
    request.mipLevel = int16_t(mipLevel);
    request.uRange[1] = request.vRange[1] = 1;
    if (!key.isSubRect) return request;

    request.isSubRect = 1;
    std::copy_n(key.uRange, 2, request.uRange);
    std::copy_n(key.vRange, 2, request.vRange);
    if (bitDepth != 32) return request;
    request.flippedV = 1;
    for (float& v : request.vRange)
        v = 1 - v;
    return request;
}

std::optional<QelTextureSize> QelCallGetTextureSize(const QelTextureRequest& request) {
    QEL_ASSERT(request.widthDivisor >= 1, "Bad Texture X Scale Factor!", request.widthDivisor);
    QEL_ASSERT(request.heightDivisor >= 1, "Bad Texture Y Scale Factor!", request.heightDivisor);
    if (request.widthDivisor < 1 || request.heightDivisor < 1) return std::nullopt;
    QEL_ASSERT(request.maxTexWidth > 0, "The texture's largest width must be above 0",
               request.maxTexWidth);
    QEL_ASSERT(request.maxTexHeight > 0, "The texture's largest height must be above 0",
               request.maxTexHeight);
    const QelRenderState* renderState = request.renderState;
    if (request.key.fQuillmereID == kNoTexture || !HasTextureFunctions(renderState))
        return std::nullopt;

    QelTextureResponse response = {};
    QelDrawBuffer& buffer = response.textureBuffer;
    QelCallHost(renderState->getTextureSizeFunction, &request.key, &buffer, renderState->appData);
    buffer.tileRect = renderState->paintBuffer.tileRect;
    if (buffer.sceneSize.width < 1) return std::nullopt;
    response.channelCount = CountChannels(buffer, request.keepTwoChannels);
    buffer.bitsPerPixel = std::max(buffer.bitsPerPixel, kFewestBits);
    response.wholeSize = buffer.sceneSize;

    QelImageSize size = buffer.sceneSize;
    if (IsStripRequest(request)) {
        size = {StripSize(size.height, request.verticalSubRects),
                StripSize(size.width, request.horizontalSubRects)};
        response.stripSize = size;
    }
    const bool toPowerOfTwo = request.roundToPowerOfTwo;
    buffer.sceneSize.width =
        WantedSize(size.width, request.maxTexWidth, request.widthDivisor, toPowerOfTwo);
    buffer.sceneSize.height =
        WantedSize(size.height, request.maxTexHeight, request.heightDivisor, toPowerOfTwo);
    buffer.bitsPerPixel = std::min<int32_t>(buffer.bitsPerPixel, request.maxBitsPerChannel);

    const int bits = request.fExactBitDepth > 0 ? request.fExactBitDepth : buffer.bitsPerPixel;
    const int32_t channels = request.expandToFourChannels ? 4 : response.channelCount;
    const uint64_t bytes = uint64_t(std::max(bits / 8, 0)) * uint64_t(channels) *
                           uint64_t(buffer.sceneSize.width) * uint64_t(buffer.sceneSize.height);
    if (!bytes) return std::nullopt;
    return QelTextureSize{response, bytes};
}

std::optional<QelTextureResponse> QelCallGetTexture(const QelTextureRequest& request, void* buffer,
                                                    const uint16_t* channelPositions) {
    auto size = QelCallGetTextureSize(request);
    if (!size) return std::nullopt;
    if (request.keepChannelPositions && channelPositions)
        std::copy_n(channelPositions, 4, size->response.textureBuffer.channelPositions);

    const QelTextureResponse wanted = DescribePixels(request, size->response, buffer);
    const auto delivered = CallHost(*request.renderState, request.key,
                                    DescribePart(request, wanted), request.renderState->appData);
    if (!delivered) return std::nullopt;
    const QelRect& tile = delivered->tileRect;
    if (!QEL_ASSERT(IsWholeImage(tile) || (tile.right > tile.left && tile.bottom > tile.top),
                    "The host's texture has an invalid size")) {
        QelLogRect("TextureBuffer.tileRect", tile);
        return std::nullopt;
    }
    return DescribeDelivered(request, wanted, *delivered);
}

uint64_t QelGetTextureSizeForKey(const QelTextureKey& key, const QelRenderState* renderState,
                                 int bitDepth, int mipLevel) {
    const auto size =
        QelCallGetTextureSize(QelBuildTextureRequest(key, renderState, bitDepth, mipLevel));
    return size ? size->bytes : 0;
}

std::optional<QelDrawBuffer> QelGetTextureForKey(const QelTextureKey& key,
                                                 const QelRenderState* renderState, int bitDepth,
                                                 int mipLevel, void* buffer) {
    const auto response =
        QelCallGetTexture(QelBuildTextureRequest(key, renderState, bitDepth, mipLevel), buffer);
    if (!response) return std::nullopt;
    return response->textureBuffer;
}

std::optional<QelDrawBuffer> QelFetchTexturePixels(const QelTextureKey& key,
                                                   const QelRenderState* renderState, void* appData,
                                                   const QelRect& rectangle) {
    if (key.fQuillmereID == kNoTexture || !HasTextureFunctions(renderState)) return std::nullopt;
    QelDrawBuffer buffer = {};
    QelCallHost(renderState->getTextureSizeFunction, &key, &buffer, appData);
    buffer.tileRect = rectangle;
    if (buffer.sceneSize.width < 1) return std::nullopt;
    for (uint16_t i = 0; i < 4; ++i)
        buffer.channelPositions[i] = i;
    buffer.engineBuffer = 0;
    buffer.rowBytes = -buffer.rowBytes;
    return CallHost(*renderState, key, buffer, appData);
}
