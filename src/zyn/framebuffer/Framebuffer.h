#pragma once

#include <span>

#include "zyn/core/memory/Memory.h"
#include "zyn/core/objects/TimeStampedObject.h"
#include "zyn/framebuffer/IFramebuffer.h"
#include "zyn/framebuffer/TileStats.h"

namespace ZYN {

// Tiles are numbered row by row over the whole frame, of which a render may cover a region. Workers
// write to disjoint tiles, so there are no locks.
class Framebuffer : public virtual IFramebuffer, public TimeStampedObject {
public:
    static constexpr int32_t kTileSize = 16;
    static constexpr int32_t kMinTilePasses = 64;
    static constexpr int32_t kMaxTilePasses = 128;

    Framebuffer() : TimeStampedObject(NEVER_CHANGED) {}
    ~Framebuffer() override;

    bool setSizeAndFormat(int32_t width, int32_t height, int32_t layout, DATA_TYPE type,
                          void* pixels = nullptr, int32_t rowBytes = 0) override;
    int32_t getWidth() const override { return mnWidth; }
    int32_t getHeight() const override { return mnHeight; }
    int32_t getRowBytes() const override { return mnRowBytes; }
    void* getPixels() const override { return mpPixels; }
    float getPercentDone() override;
    float getRemainingSeconds() override;
    float getElapsedSeconds() override;
    float getEstimatedTotalSeconds() override;
    bool hasActiveTiles() const override;
    int32_t getTileSize() const override { return kTileSize; }
    int32_t getTilesAcross() const override { return mnTilesAcross; }
    int32_t getTilesDown() const override { return mnTilesDown; }
    bool isTileActive(int32_t column, int32_t row) const override;
    void premultiplyAlpha() override;
    void unpremultiplyAlpha() override;
    void resetTileStats() override;

    int32_t getLayout() const { return mnLayout; }
    DATA_TYPE getDataType() const { return mDataType; }
    char* getPixel(int32_t x, int32_t y) const {
        return static_cast<char*>(mpPixels) + static_cast<int64_t>(y) * mnRowBytes +
               static_cast<int64_t>(x) * mnBytesPerPixel;
    }

    // What byte pixels lose to rounding, in 1 / kRest of a step for each channel. Passes that are
    // blended add it again: otherwise late ones, which change little, would only add errors.
    static constexpr int kRest = 127;
    int8_t* getRest(int32_t x, int32_t y) const {
        return mpRests + 4 * (static_cast<int64_t>(y) * mnWidth + x);
    }

    // Called while a frame is prepared: the frame's tiles, and the first column and row of the
    // region to render. Existing tiles keep their records. False without memory; there are no tiles
    // then.
    bool setTileGrid(int32_t columns, int32_t rows, int32_t firstColumn, int32_t firstRow);
    int32_t getFirstTileColumn() const { return mnFirstTileColumn; }
    int32_t getFirstTileRow() const { return mnFirstTileRow; }

    // Only the records, which are reset if their number changes. False without memory.
    bool allocateTileStats(int32_t count);

    // The record of a tile, or null if there is no such tile.
    TileStats* getTileStats(int32_t tile) {
        return tile >= 0 && tile < mnTileCount ? mpTileStats + tile : nullptr;
    }

    // From the first of these passes on, a tile's changes add up; from the second on they determine
    // how many passes it needs.
    int32_t getMinTilePasses() const { return kMinTilePasses; }
    int32_t getMaxTilePasses() const { return kMaxTilePasses; }

    // Adds the times of the latest passes to the totals.
    void accumulateTileTimes();
    // Over all tiles.
    float getTotalPassesNeeded() const;
    float getTotalPassesDone() const;
    // Also true if no tile is active.
    bool areActiveTilesPastMax() const;

    // Marks a tile as done after that many passes. Ignores invalid numbers.
    void retireTile(int32_t tile, uint32_t passes);

    // Notes the start of a pass, from which the remaining time is estimated.
    void noteProgress();

private:
    void freePixels();
    void freeTileStats();
    std::span<TileStats> tiles() const { return {mpTileStats, static_cast<size_t>(mnTileCount)}; }

    int32_t mnWidth = 0;
    int32_t mnHeight = 0;
    int32_t mnLayout = 0;
    DATA_TYPE mDataType = FLOAT;
    int32_t mnRowBytes = 0;
    int32_t mnBytesPerPixel = 0;
    void* mpPixels = nullptr;
    bool mbOwnsPixels = false;
    int8_t* mpRests = nullptr; // of byte pixels only

    TileStats* mpTileStats = nullptr; // from the library allocator
    int32_t mnTileCount = 0;
    int32_t mnTilesAcross = 0;
    int32_t mnTilesDown = 0;
    int32_t mnFirstTileColumn = 0;
    int32_t mnFirstTileRow = 0;

    // The time from which the remaining time is estimated.
    bool mbProgressNoted = false;
    float mfNotedPercent = 100;
    double mdNotedTime = 0;
};

} // namespace ZYN
