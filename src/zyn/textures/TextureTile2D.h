#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <cstring>

#include "zyn/core/Trace.h"
#include "zyn/math/Vector.h"
#include "zyn/textures/Texture2D.h"

namespace ZYN {

class BaseTextureBlockCache;
struct TexTileID;

// The links of the list that a cached tile stands in.
struct LinkedListItem {
    LinkedListItem* mpPrev = this;
    LinkedListItem* mpNext = this;
};

// The texels of a finer level that one texel covers along an axis, and what each adds to it.
struct TexelCover {
    int32_t mnFirst; // in the grid
    int32_t mnCount;
    float mShares[3];
};

// The unit in which texels are kept: 254 x 254 of them, and a border of one texel that repeats what
// lies around, so that no blend of four texels needs a second tile.
// Positions inside a tile are in texels and count from the first one within the border.
//
// A tile serves many places of many images one after another, and render threads read it without a
// lock. Its identifier tells them whether it still holds what they look for: it changes before a
// tile that was in use is filled anew.
class alignas(64) TextureTile2D : public LinkedListItem {
public:
    static constexpr int32_t kSize = 256;
    static constexpr int32_t kInterior = kSize - 2;

    virtual float4 getNearest(float2 local) const = 0;
    virtual float4 getBilinear(float2 local) const = 0; // texel centres lie at 0.5
    virtual float4 getMean(const TexelCover& x, const TexelCover& y) const = 0;
    float4 read(float2 local, TEXEL_FILTER filter) const {
        return filter == FILTER_NEAREST ? getNearest(local) : getBilinear(local);
    }

    // Copies what a client delivers for `request` to (x0, y0) of the grid, border included. Strides
    // are in bytes; of each pixel the tile takes the leading channels that it keeps.
    virtual void loadTile(int32_t x0, int32_t y0, const TextureRequest& request,
                          int32_t pixelStride, int32_t rowStride, const void* pixels) = 0;
    // The same for pixels of floats. False when the tile keeps bytes that can't stand for them; the
    // texels are undefined then.
    virtual bool loadFloats(int32_t x0, int32_t y0, const TextureRequest& request,
                            int32_t pixelStride, int32_t rowStride, const void* pixels) = 0;

    // Texels of the grid, border included.
    virtual float4 get(int32_t x, int32_t y) const = 0;
    virtual void set(int32_t x, int32_t y, const float4& value) = 0;
    // Makes all texels what those read as that can't be had.
    virtual void fillPlaceholder() = 0;

    std::atomic<uint32_t> mnID = 0;
    BaseTextureBlockCache* mpPool = nullptr; // that it belongs to
    TexTileID* mpOwner = nullptr;            // the texture's entry that refers to this tile
    int32_t mnSpared = 0;                    // how often others go first when a tile is needed
    bool mbFilling = false;                  // taken, but not yet linked to an entry

protected:
    ~TextureTile2D() = default; // a tile's memory goes with its block
};

// The texels of a tile in Morton order: neighbours in both directions lie close together.
template <class Texel>
class Grid2D {
public:
    const Texel& get(uint32_t nX, uint32_t nY) const { return mTexels[indexOf(nX, nY)]; }

    void set(uint32_t nX, uint32_t nY, const Texel& texel) {
        if (nX < 256 && nY < 256)
            mTexels[indexOf(nX, nY)] = texel;
        else
            ReportFailedAssertion(__FILE_NAME__, __LINE__, "[ nX<256 && nY<256 ]");
    }

    void fill(const Texel& texel) { std::ranges::fill(mTexels, texel); }

private:
    // Bit k of a number moves to bit 2k.
    static constexpr std::array<uint16_t, 256> kSpreadBits = [] {
        std::array<uint16_t, 256> spread{};
        for (int i = 0; i < 256; ++i)
            for (int bit = 0; bit < 8; ++bit)
                spread[i] |= (i >> bit & 1) << 2 * bit;
        return spread;
    }();

    static uint32_t indexOf(uint32_t nX, uint32_t nY) {
        return kSpreadBits[nX] | kSpreadBits[nY] << 1;
    }

    alignas(64) Texel mTexels[256 * 256]; // undefined until they are written
};

// A tile of one kind of texel. Format says how it is stored:
//     Texel, Blend          what is kept, and what four of them are blended as
//     blendable(Texel)      -> Blend
//     expand(Blend)         -> the colour
//     pack(colour)          -> Texel
//     packExactly(floats, Texel*)  false when the texel can't stand for the client's floats
//     placeholder()         -> Texel: stands for texels that can't be had
//     isSuspicious(Texel)   whether it looks like memory that nobody wrote
template <class Format>
class TextureTile2DOf final : public TextureTile2D {
public:
    float4 getNearest(float2 local) const override {
        const auto x = static_cast<int32_t>(local.x), y = static_cast<int32_t>(local.y);
        return get(x + 1, y + 1);
    }

    // Equal texels have exactly that texel as their mean.
    float4 getMean(const TexelCover& x, const TexelCover& y) const override {
        const Blend first = Format::blendable(mGrid.get(x.mnFirst, y.mnFirst));
        Blend mean = first;
        for (int32_t j = 0; j < y.mnCount; ++j)
            for (int32_t i = 0; i < x.mnCount; ++i)
                mean = mean + (Format::blendable(mGrid.get(x.mnFirst + i, y.mnFirst + j)) - first) *
                                  (x.mShares[i] * y.mShares[j]);
        return Format::expand(mean);
    }

    float4 getBilinear(float2 local) const override {
        // Counted from the border's texel centres, the position is never negative.
        const float px = local.x + 0.5f, py = local.y + 0.5f;
        const auto x = static_cast<int32_t>(px), y = static_cast<int32_t>(py);
        const float wx = px - static_cast<float>(x), wy = py - static_cast<float>(y);

        const Texel& corner = mGrid.get(x, y);
        ZYN_QEL_ASSERT(!Format::isSuspicious(corner), "A texel looks uninitialised");
        // In this form a blend of equal texels is exactly that texel.
        const auto mix = [](const Blend& a, const Blend& b, float w) { return a + (b - a) * w; };
        const Blend top =
            mix(Format::blendable(corner), Format::blendable(mGrid.get(x + 1, y)), wx);
        const Blend bottom = mix(Format::blendable(mGrid.get(x, y + 1)),
                                 Format::blendable(mGrid.get(x + 1, y + 1)), wx);
        return Format::expand(mix(top, bottom, wy));
    }

    void loadTile(int32_t x0, int32_t y0, const TextureRequest& request, int32_t pixelStride,
                  int32_t rowStride, const void* pixels) override {
        for (int32_t j = 0; j < request.mnHeight; ++j) {
            const char* pixel = static_cast<const char*>(pixels) + int64_t(j) * rowStride;
            for (int32_t i = 0; i < request.mnWidth; ++i, pixel += pixelStride) {
                Texel texel;
                std::memcpy(&texel, pixel, sizeof texel);
                ZYN_QEL_ASSERT(!Format::isSuspicious(texel),
                               "A delivered texel looks uninitialised");
                mGrid.set(x0 + i, y0 + j, texel);
            }
        }
    }

    bool loadFloats(int32_t x0, int32_t y0, const TextureRequest& request, int32_t pixelStride,
                    int32_t rowStride, const void* pixels) override {
        for (int32_t j = 0; j < request.mnHeight; ++j) {
            const char* pixel = static_cast<const char*>(pixels) + int64_t(j) * rowStride;
            for (int32_t i = 0; i < request.mnWidth; ++i, pixel += pixelStride) {
                Texel texel;
                if (!Format::packExactly(pixel, &texel)) return false;
                mGrid.set(x0 + i, y0 + j, texel);
            }
        }
        return true;
    }

    float4 get(int32_t x, int32_t y) const override {
        return Format::expand(Format::blendable(mGrid.get(x, y)));
    }

    void set(int32_t x, int32_t y, const float4& value) override {
        const Texel texel = Format::pack(value);
        ZYN_QEL_ASSERT(!Format::isSuspicious(texel), "A stored texel looks uninitialised");
        mGrid.set(x, y, texel);
    }

    void fillPlaceholder() override { mGrid.fill(Format::placeholder()); }

private:
    using Texel = typename Format::Texel;
    using Blend = typename Format::Blend;

    Grid2D<Texel> mGrid;
};

} // namespace ZYN
