#pragma once

#include <cstdint>

#include "zyn/core/ITexture.h"

namespace ZYN {

// A rectangle of one mip level, in its texels. The library asks for level 0 alone, and for at most
// 256 x 256 texels at a time.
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
    // Takes the texels of one request.
    class ICallbackHandler {
    public:
        // `firstPixel` is the texel at (mnX, mnY) of the request. Texels lie `bytesPerPixel` apart
        // (4, 8 or 16 for floats), rows `rowStride` bytes: negative when the image is stored bottom
        // up. Channels that the texture's class doesn't keep are skipped.
        virtual void setPixels(int32_t bytesPerPixel, int32_t rowStride,
                               const void* firstPixel) = 0;

        // One pixel of the class's layout as four floats.
        virtual void convertPixel(const void* pixel, float out[4]) const = 0;

    protected:
        ~ICallbackHandler() = default;
    };

    // The client's side. Render threads call it, one at a time for each texture cache.
    class ICallback : public virtual RefCountedObject {
    public:
        // Calls setPixels() once before it returns. The library passes false and ignores the
        // answer.
        virtual bool loadRegion(const TextureRequest& request, ICallbackHandler* handler,
                                bool flag) = 0;
    };

    virtual int32_t getWidth() const = 0; // of level 0
    virtual int32_t getHeight() const = 0;
    virtual int32_t getMipLevelCount() const = 0;
    virtual void setSize(int32_t width, int32_t height) = 0;

    // Forgets the texels of a rectangle of level 0, and what they contribute to the other levels.
    virtual void clearCachedTiles(int32_t x, int32_t y, int32_t width, int32_t height) = 0;
    virtual void setCallback(const Ref<ICallback>& callback) = 0; // cached texels stay
};

} // namespace ZYN
