#pragma once

#include <functional>
#include <vector>

#include "zyn/context/IContext.h"
#include "zyn/textures/Texture2D.h"

// An image that a texture loads piece by piece, and what was asked of it.
template <class Pixel>
class TestImage final : public ZYN::ITexture2D::ICallback {
public:
    TestImage(int32_t width, int32_t height, const std::function<Pixel(int32_t, int32_t)>& color)
        : mnWidth(width), mnHeight(height) {
        for (int32_t y = 0; y < height; ++y)
            for (int32_t x = 0; x < width; ++x)
                mPixels.push_back(color(x, y));
    }

    bool loadRegion(const ZYN::TextureRequest& request, ZYN::ITexture2D::ICallbackHandler* handler,
                    bool) override {
        mRequests.push_back(request);
        if (!mbDelivers) return false;
        handler->setPixels(sizeof(Pixel), mnWidth * static_cast<int32_t>(sizeof(Pixel)),
                           &at(request.mnX, request.mnY));
        return true;
    }

    Pixel& at(int32_t x, int32_t y) { return mPixels[static_cast<size_t>(y) * mnWidth + x]; }

    const int32_t mnWidth;
    const int32_t mnHeight;
    std::vector<Pixel> mPixels;
    std::vector<ZYN::TextureRequest> mRequests;
    bool mbDelivers = true;
};

template <class Pixel>
ZYN::Ref<ZYN::Texture2D> CreateTexture(ZYN::IContext& context, const char* className,
                                       const ZYN::Ref<TestImage<Pixel>>& image) {
    const ZYN::Ref<ZYN::Texture2D> texture(context.createTexture(className));
    texture->setSize(image->mnWidth, image->mnHeight);
    texture->setCallback(image);
    return texture;
}
