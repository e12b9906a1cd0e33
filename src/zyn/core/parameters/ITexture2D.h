#pragma once

#include <cstdint>

#include "zyn/core/parameters/ITexture.h"

namespace ZYN {

// A rectangle of a mip level, in texels: at most 256 x 256 of level 0 at a time, or a coarser level
// as a whole, if the client makes such.
struct TextureRequest {
    int32_t mnX;
    int32_t mnY;
    int32_t mnWidth;
    int32_t mnHeight;
    int32_t mnLevel;
};

// An image whose texels the client delivers piece by piece when rays need them.
class ITexture2D : public virtual ITexture {
public:
    // Receives the texels of one request.
    class ICallbackHandler {
    public:
        // `firstPixel` is the texel at (mnX, mnY) of the request. Texels are `bytesPerPixel` apart
        // (4, 8 or 16 for floats) and rows `rowStride` bytes, negative for images stored bottom up.
        // Channels that the texture's class doesn't store are skipped.
        virtual void setPixels(int32_t bytesPerPixel, int32_t rowStride,
                               const void* firstPixel) = 0;

        // Converts a pixel in the class's layout to four floats.
        virtual void convertPixel(const void* pixel, float out[4]) const = 0;

    protected:
        ~ICallbackHandler() = default;
    };

    // Implemented by the client. Render threads call it, but only one at a time per texture cache.
    class ICallback : public virtual RefCountedObject {
    public:
        // Must call setPixels() once before it returns. The library passes false and ignores the
        // result.
        virtual bool loadRegion(const TextureRequest& request, ICallbackHandler* handler,
                                bool flag) = 0;

        // Whether the client shrinks its image to that size by itself. It may still deliver
        // nothing when it is asked to; the texels are computed from finer ones then.
        virtual bool makesLevel(int32_t /*width*/, int32_t /*height*/) const { return false; }
    };

    virtual int32_t getWidth() const = 0; // of level 0
    virtual int32_t getHeight() const = 0;
    virtual int32_t getMipLevelCount() const = 0;
    virtual void setSize(int32_t width, int32_t height) = 0;

    // Drops the texels of a rectangle of level 0, and everything computed from them.
    virtual void clearCachedTiles(int32_t x, int32_t y, int32_t width, int32_t height) = 0;
    virtual void setCallback(const Ref<ICallback>& callback) = 0; // cached texels stay
};

} // namespace ZYN
