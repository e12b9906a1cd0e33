#pragma once

#include "zyn/core/objects/RefCountedObject.h"
#include "zyn/core/parameters/DataType.h"

namespace ZYN {

// The memory order of a pixel's four channels.
enum PIXEL_LAYOUT : int32_t { LAYOUT_RGBA = 5, LAYOUT_BGRA = 6 };

// The target of a render: its pixels, and the progress of each tile.
class IFramebuffer : public virtual RefCountedObject {
public:
    // UCHAR or FLOAT channels. With `pixels` it renders straight into the caller's memory, whose
    // rows must be 16-byte aligned for floats. A `rowBytes` of 0 means that there are no gaps; rows
    // can't be shorter than their pixels.
    // False, with no pixels left, if the request is invalid or there is no memory.
    virtual bool setSizeAndFormat(int32_t width, int32_t height, int32_t layout, DATA_TYPE type,
                                  void* pixels = nullptr, int32_t rowBytes = 0) = 0;

    // 0 and null without pixels.
    virtual int32_t getWidth() const = 0;
    virtual int32_t getHeight() const = 0;
    virtual int32_t getRowBytes() const = 0;
    virtual void* getPixels() const = 0;

    // Of the passes that the tiles will probably need. Includes the passes since the last call.
    virtual float getPercentDone() = 0;
    virtual float getRemainingSeconds() = 0;
    virtual float getElapsedSeconds() = 0;
    virtual float getEstimatedTotalSeconds() = 0;

    // A tile is active until further passes would make no visible difference.
    virtual bool hasActiveTiles() const = 0;
    virtual int32_t getTileSize() const = 0;
    virtual int32_t getTilesAcross() const = 0;
    virtual int32_t getTilesDown() const = 0;
    virtual bool isTileActive(int32_t column, int32_t row) const = 0;

    virtual void premultiplyAlpha() = 0;
    virtual void unpremultiplyAlpha() = 0;

    // Starts a new sequence of passes.
    virtual void resetTileStats() = 0;
};

} // namespace ZYN
