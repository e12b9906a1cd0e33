// Images for the tests of shading, painted by a function.
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "../CountingAllocator.h"
#include "zyn/context/IContext.h"
#include "zyn/textures/Texture2D.h"

// The colour at a point of the image, in texture coordinates of the texels' centres.
using Painter = std::function<ZYN::float4(float u, float v)>;

class PaintedTexels : public ZYN::ITexture2D::ICallback {
public:
    PaintedTexels(int size, Painter painter) : mnSize(size), mPainter(std::move(painter)) {}

    bool loadRegion(const ZYN::TextureRequest& request, ZYN::ITexture2D::ICallbackHandler* handler,
                    bool) override {
        std::vector<ZYN::float4> texels;
        for (int y = request.mnY; y < request.mnY + request.mnHeight; ++y)
            for (int x = request.mnX; x < request.mnX + request.mnWidth; ++x)
                texels.push_back(mPainter((x + 0.5f) / mnSize, (y + 0.5f) / mnSize));
        handler->setPixels(sizeof texels[0], request.mnWidth * sizeof texels[0], texels.data());
        return true;
    }

private:
    const int mnSize;
    const Painter mPainter;
};

// Makes textures of floats, which live as long as it does.
class PaintBox {
public:
    ZYN::Ref<ZYN::ITexture2D> paint(int size, const Painter& painter) const {
        const ZYN::Ref<ZYN::ITexture2D> texture(mpContext->createTexture("Texture2D4f"));
        texture->setSize(size, size);
        texture->setCallback(new PaintedTexels(size, painter));
        return texture;
    }
    ZYN::Ref<ZYN::ITexture2D> fill(const ZYN::float4& color) const {
        return paint(4, [color](float, float) { return color; });
    }

private:
    CountingAllocator mAllocator;
    const ZYN::Ref<ZYN::IContext> mpContext = ZYN::CreateContext(&mAllocator);
};
