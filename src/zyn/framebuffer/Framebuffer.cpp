/*
 * Manages an image's pixels, in its own memory or the caller's, and the statistics of the tiles it
 * is rendered in. setSizeAndFormat sets up the pixels, setTileGrid the tiles. The times and passes
 * recorded for each tile give the percentage done, and the progress since the point stored by
 * noteProgress gives the remaining time. The time getters change the statistics, since they first
 * move finished intervals into the accumulated times.
 */
#include "zyn/framebuffer/Framebuffer.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "zyn/core/Time.h"
#include "zyn/core/Trace.h"

namespace ZYN {

Framebuffer::~Framebuffer() {
    freePixels();
    freeTileStats();
}

// A caller's pixels are only forgotten, not freed. The size becomes 0, so loops over the pixels do
// nothing afterwards.
void Framebuffer::freePixels() {
    if (mbOwnsPixels) AlignedFree(mpPixels);
    if (mpRests) AlignedFree(mpRests);
    mpPixels = nullptr;
    mpRests = nullptr;
    mbOwnsPixels = false;
    mnWidth = mnHeight = mnRowBytes = 0;
}

// The old pixels are released before the arguments are checked, so a failed call leaves an empty
// framebuffer.
bool Framebuffer::setSizeAndFormat(int32_t width, int32_t height, int32_t layout, DATA_TYPE type,
                                   void* pixels, int32_t rowBytes) {
    const bool same =
        width == mnWidth && height == mnHeight && layout == mnLayout && type == mDataType;
    // Reuses the buffer with its contents, rests included. Pixels from a caller are always set up
    // anew, as their address or row size may differ.
    if (same && !pixels && mbOwnsPixels) return true;

    freePixels();
    const int32_t bytesPerPixel = type == FLOAT ? sizeof(float4) : 4;
    // The width is limited so that the bytes of a row fit in 32 bits: at 16 bytes per pixel, up to
    // 134217727 pixels.
    if (width < 0 || width > INT32_MAX / bytesPerPixel || height < 0) return false;
    if (layout != LAYOUT_RGBA && layout != LAYOUT_BGRA) return false;
    if (type != UCHAR && type != FLOAT) return false;

    // A row size counts only along with the caller's pixels; 0 means rows without gaps.
    if (!pixels || rowBytes == 0) rowBytes = width * bytesPerPixel;
    if (rowBytes < width * bytesPerPixel) return false;
    if (pixels) {
        const uintptr_t address = reinterpret_cast<uintptr_t>(pixels);
        if (address % alignof(float4) != 0)
            ReportFailedAssertion(__FILE_NAME__, __LINE__,
                                  "[ (*((int*)&pPixels) % nAlignment)==0 ]");
        // Float pixels are accessed as whole vectors.
        if (type == FLOAT && (address | rowBytes) % alignof(float4) != 0) return false;
    }
    if (type == UCHAR) {
        // One rest for each channel, packed without gaps whatever the row size. The product needs
        // 64 bits for large images.
        const uint64_t channels = uint64_t(4) * width * height;
        mpRests = static_cast<int8_t*>(AlignedAlloc(channels, alignof(float4)));
        if (!mpRests) return false;
        std::memset(mpRests, 0, channels);
    }
    mpPixels = pixels;
    if (!pixels) {
        mpPixels = AlignedAlloc(static_cast<uint64_t>(rowBytes) * height, alignof(float4));
        mbOwnsPixels = mpPixels != nullptr;
        if (!mpPixels) {
            // Releases the rests allocated above.
            freePixels();
            return false;
        }
    }
    mnWidth = width;
    mnHeight = height;
    mnLayout = layout;
    mDataType = type;
    mnRowBytes = rowBytes;
    mnBytesPerPixel = bytesPerPixel;
    return true;
}

// Calls `change` with each pixel as a pointer to Pixel.
template <class Pixel, class Change>
static void ForEachPixel(const Framebuffer& framebuffer, Change change) {
    for (int32_t y = 0; y < framebuffer.getHeight(); ++y) {
        // Each row is looked up afresh, because a caller's rows can be longer than their pixels.
        auto* pixel = reinterpret_cast<Pixel*>(framebuffer.getPixel(0, y));
        for (int32_t x = 0; x < framebuffer.getWidth(); ++x)
            change(&pixel[x]);
    }
}

using BytePixel = uint8_t[4];

// Bytes are rounded to the nearest in both directions, so that a pixel gets its old value back
// however often a progressive render multiplies and divides it.
void Framebuffer::premultiplyAlpha() {
    if (mDataType == FLOAT) {
        ForEachPixel<float4>(*this, [](float4* pixel) {
            const float a = pixel->w;
            *pixel *= float4(a, a, a, 1);
        });
    } else {
        ForEachPixel<BytePixel>(*this, [](BytePixel* pixel) {
            for (int i = 0; i < 3; ++i)
                (*pixel)[i] = ((*pixel)[i] * (*pixel)[3] + 127) / 255;
        });
    }
}

void Framebuffer::unpremultiplyAlpha() {
    if (mDataType == FLOAT) {
        ForEachPixel<float4>(*this, [](float4* pixel) {
            const float a = pixel->w;
            // Pixels with zero alpha keep their colour, since there is nothing to divide by.
            if (a > 0) *pixel = *pixel / float4(a, a, a, 1);
        });
    } else {
        ForEachPixel<BytePixel>(*this, [](BytePixel* pixel) {
            const int a = (*pixel)[3];
            // With alpha 100, a stored 33 becomes (8415 + 50) / 100 = 84, and premultiplying gives
            // (8400 + 127) / 255 = 33 again. The limit matters for colours above their alpha: 200
            // would become 510.
            for (int i = 0; i < 3 && a != 0; ++i)
                (*pixel)[i] = std::min(((*pixel)[i] * 255 + a / 2) / a, 255);
        });
    }
}

void Framebuffer::freeTileStats() {
    if (mpTileStats) AlignedFree(mpTileStats);
    mpTileStats = nullptr;
    mnTileCount = mnTilesAcross = mnTilesDown = 0;
}

// An unchanged count keeps the statistics as they are. A new one discards the grid too, so
// isTileActive returns false until setTileGrid has stored its columns and rows.
bool Framebuffer::allocateTileStats(int32_t count) {
    if (count < 1 || count == mnTileCount) return true;
    freeTileStats();
    mpTileStats = static_cast<TileStats*>(AlignedAlloc(count * sizeof(TileStats)));
    if (!mpTileStats) return false;
    // The memory is raw, so the objects must exist before resetTileStats assigns to them.
    std::uninitialized_default_construct_n(mpTileStats, count);
    mnTileCount = count;
    resetTileStats();
    return true;
}

bool Framebuffer::setTileGrid(int32_t columns, int32_t rows, int32_t firstColumn,
                              int32_t firstRow) {
    mnFirstTileColumn = firstColumn;
    mnFirstTileRow = firstRow;
    if (mpTileStats && columns == mnTilesAcross && rows == mnTilesDown) return true;

    // Without this, going from 4 x 2 to 2 x 4 tiles would keep the old statistics, as
    // allocateTileStats sees the same count of 8.
    freeTileStats();
    // Dividing avoids an overflow in columns * rows, and the first test rules out a division by
    // zero.
    if (columns < 1 || rows < 1 || rows > INT32_MAX / columns) return false;
    if (!allocateTileStats(columns * rows)) return false;
    mnTilesAcross = columns;
    mnTilesDown = rows;
    return true;
}

void Framebuffer::resetTileStats() {
    std::ranges::fill(tiles(), TileStats());
    mbProgressNoted = false;
    // A percentage up to 100 is no gain over this, so getRemainingSeconds returns 0 until
    // noteProgress stores a real figure.
    mfNotedPercent = 100;
}

bool Framebuffer::hasActiveTiles() const {
    return std::ranges::any_of(tiles(), &TileStats::mbActive);
}

bool Framebuffer::isTileActive(int32_t column, int32_t row) const {
    if (column < 0 || column >= mnTilesAcross || row < 0 || row >= mnTilesDown) return false;
    return mpTileStats[row * mnTilesAcross + column].mbActive;
}

void Framebuffer::accumulateTileTimes() {
    for (TileStats& tile : tiles()) {
        if (tile.mdEndTime > tile.mdStartTime)
            tile.mdAccumulatedTime += tile.mdEndTime - tile.mdStartTime;
        // Clearing both times keeps the next call from adding the same interval again.
        tile.mdStartTime = tile.mdEndTime = 0;
    }
}

// Adds up the tiles' own times, so tiles rendered at the same moment each count in full.
float Framebuffer::getElapsedSeconds() {
    accumulateTileTimes();
    double seconds = 0;
    for (const TileStats& tile : tiles())
        seconds += tile.mdAccumulatedTime;
    return static_cast<float>(seconds);
}

float Framebuffer::getEstimatedTotalSeconds() {
    accumulateTileTimes();
    double seconds = 0;
    for (const TileStats& tile : tiles()) {
        if (tile.mnLastPass <= 0) continue;
        const double share = static_cast<double>(tile.mnTargetPasses) / tile.mnLastPass;
        // A tile that took 20 seconds for 5 of 20 passes counts as 80. One beyond its target
        // counts with the time it really took.
        seconds += tile.mdAccumulatedTime * std::max(share, 1.0);
    }
    return static_cast<float>(seconds);
}

float Framebuffer::getTotalPassesNeeded() const {
    double passes = 0;
    for (const TileStats& tile : tiles())
        passes += tile.mnTargetPasses;
    return static_cast<float>(passes);
}

float Framebuffer::getTotalPassesDone() const {
    double passes = 0;
    for (const TileStats& tile : tiles())
        passes += tile.mnLastPass;
    return static_cast<float>(passes);
}

float Framebuffer::getPercentDone() {
    const float total = getEstimatedTotalSeconds();
    // Time is preferred, as it gives slow tiles more weight. Passes serve until a tile has both a
    // pass and some time.
    if (total > 0) return getElapsedSeconds() * 100 / total;
    const float needed = getTotalPassesNeeded();
    return needed > 0 ? getTotalPassesDone() * 100 / needed : 0;
}

// Also true when no tile is active.
bool Framebuffer::areActiveTilesPastMax() const {
    return std::ranges::all_of(tiles(), [](const TileStats& tile) {
        return !tile.mbActive || tile.mnLastPass > kMaxTilePasses;
    });
}

void Framebuffer::retireTile(int32_t tile, uint32_t passes) {
    TileStats* stats = getTileStats(tile);
    if (!stats) return;
    stats->mbActive = false;
    // With equal counts the tile is complete, and its estimated time is just the time already
    // spent.
    stats->mnLastPass = stats->mnTargetPasses = static_cast<int32_t>(passes);
}

// The first call stores the starting point for getRemainingSeconds. Later calls leave it alone
// until all active tiles are past kMaxTilePasses, and from then on each call moves it.
void Framebuffer::noteProgress() {
    // Late in the render only a few tiles are left, and only the latest pass tells how fast they
    // are.
    if (mbProgressNoted && !areActiveTilesPastMax()) return;
    mbProgressNoted = true;
    mfNotedPercent = getPercentDone();
    mdNotedTime = GetTime();
}

float Framebuffer::getRemainingSeconds() {
    const float percent = getPercentDone();
    const float gained = percent - mfNotedPercent;
    // Too small a gain would make the estimate jump about; written this way, the test also rejects
    // NaN.
    if (!(gained > 0.1f)) return 0;
    // From 20 to 30 percent in 5 seconds leaves 5 / 10 * 70 = 35 seconds.
    return static_cast<float>((GetTime() - mdNotedTime) / gained * (100 - percent));
}

} // namespace ZYN
