// Textures for tests of environments and materials, painted by a function of the texture
// coordinate.
#pragma once

#include <cmath>
#include <functional>
#include <vector>

#include "zyn/context/IContext.h"
#include "zyn/core/memory/Memory.h"
#include "zyn/math/Vector.h"
#include "zyn/textures/Texture2D.h"

using Paint = std::function<ZYN::float4(float u, float v)>;

class Painter final : public ZYN::ITexture2D::ICallback {
public:
    Painter(int width, int height, Paint paint)
        : mnWidth(width), mnHeight(height), mPaint(std::move(paint)) {}

    bool loadRegion(const ZYN::TextureRequest& request, ZYN::ITexture2D::ICallbackHandler* handler,
                    bool) override {
        std::vector<ZYN::float4> texels;
        for (int y = request.mnY; y < request.mnY + request.mnHeight; ++y)
            for (int x = request.mnX; x < request.mnX + request.mnWidth; ++x)
                texels.push_back(mPaint((x + 0.5f) / mnWidth, (y + 0.5f) / mnHeight));
        handler->setPixels(sizeof(ZYN::float4), request.mnWidth * sizeof(ZYN::float4),
                           texels.data());
        return false;
    }

private:
    const int mnWidth, mnHeight;
    const Paint mPaint;
};

// Keeps the texels of its maps, so it comes first and goes last.
class MapMaker {
public:
    ZYN::Ref<ZYN::ITexture2D> make(int width, int height, Paint paint) const {
        const ZYN::Ref<ZYN::ITexture2D> map(mpContext->createTexture("Texture2D4f"));
        map->setSize(width, height);
        map->setCallback(new Painter(width, height, std::move(paint)));
        return map;
    }
    ZYN::Ref<ZYN::ITexture2D> fill(const ZYN::float4& color) const {
        return make(4, 4, [color](float, float) { return color; });
    }

private:
    static inline ZYN::Allocator sAllocator;

public:
    const ZYN::Ref<ZYN::IContext> mpContext = ZYN::CreateContext(&sAllocator);
};

// The direction of a place in a latitude-longitude map.
inline ZYN::float4 MapDirection(float u, float v) {
    const float phi = (u - 0.5f) * 2 * float(M_PI), theta = v * float(M_PI);
    return {std::sin(phi) * std::sin(theta), std::cos(theta), std::cos(phi) * std::sin(theta), 0};
}

// A blue sky over brown ground, and a sun that is a thousand times brighter than both.
inline ZYN::float4 kSunDirection = MapDirection(0.7f, 0.3f);
inline ZYN::float4 PaintSky(float u, float v) {
    const ZYN::float4 direction = MapDirection(u, v);
    if (Dot3(direction, kSunDirection) > 0.995f) return {300, 280, 200, 1};
    if (direction.y < 0) return {0.25f, 0.2f, 0.15f, 1};
    return {0.3f + 0.3f * (1 - direction.y), 0.5f + 0.2f * (1 - direction.y), 0.9f, 1};
}
