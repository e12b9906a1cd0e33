#pragma once

#include <memory>

#include "zyn/core/parameters/ITexture2D.h"
#include "zyn/core/parameters/Texture.h"
#include "zyn/math/Vector.h"

namespace ZYN {

class BaseTextureBlockCache;
class TextureCache;
class TextureLevel;
class TextureTile2D;
struct ReleaseTile;
using TilePtr = std::unique_ptr<TextureTile2D, ReleaseTile>;

// What happens to coordinates outside 0 to 1. Clamping stays half a texel away from the edge.
enum FETCH_MODE { WRAP_UV, WRAP_U_CLAMP_V, CLAMP_UV };

enum TEXEL_FILTER { FILTER_BILINEAR, FILTER_NEAREST };

// The base of the image textures, which differ in the channels they keep.
//
// An image is cut into tiles, which the client delivers when a ray needs them. Its coarser levels
// come from the client too if it makes them, or are computed from the finer ones, tile by tile as
// well. All tiles live in the texture cache, which may give them to other places at any time.
// What the client delivers as floats is kept as bytes where that loses nothing.
class Texture2D : public Texture, public virtual ITexture2D, public ITexture2D::ICallbackHandler {
    ZYN_ASSET_TYPE(Texture2D, Texture)

public:
    ~Texture2D() override;

    int32_t getWidth() const override { return mnWidth; }
    int32_t getHeight() const override { return mnHeight; }
    int32_t getMipLevelCount() const override { return mnLevelCount; }
    void setSize(int32_t width, int32_t height) override;
    void clearCachedTiles(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void setCallback(const Ref<ICallback>& callback) override;
    void setPixels(int32_t bytesPerPixel, int32_t rowStride, const void* firstPixel) override;
    void parameterChanged(int index) override;

    // Binds the texture to the cache that its tiles live in, and which it keeps alive.
    void setTextureCache(const Ref<TextureCache>& cache);

    // The colour at a point of the image, for all render threads at the same time. It may call the
    // client for the texels, so it takes a lock when they aren't there yet.
    // Any number is a legal coordinate; a level outside the texture's, or a texture without levels,
    // is answered too. Texels that the client doesn't deliver read as the class's placeholder.
    // Throws std::bad_alloc when there is no memory for them.
    float4 fetchTexel(float2 uv, int32_t level, FETCH_MODE mode = WRAP_UV,
                      TEXEL_FILTER filter = FILTER_BILINEAR) const;

protected:
    // `pool` is the TILE_POOL that keeps the class's texels, and `bytePool` the one for those of
    // its texels that are whole numbers of bytes; -1 when the class has bytes anyway.
    Texture2D(int32_t pool, int32_t bytePool, const float4& placeholder);

    int32_t mnWidth = 0;
    int32_t mnHeight = 0;
    int32_t mnLevelCount = 0;

private:
    struct Load;

    void rebuildLevels();
    void releaseAllTiles();
    void clearTile(int32_t level, int32_t tileX, int32_t tileY);

    // All of these need the load lock. They return null or false when the client doesn't deliver,
    // and throw std::bad_alloc without memory.
    const TextureTile2D* prepareTile(int32_t level, int32_t tileX, int32_t tileY);
    TilePtr loadBaseTile(int32_t tileX, int32_t tileY);
    TilePtr buildCoarseTile(int32_t level, int32_t tileX, int32_t tileY);
    bool loadLevel(int32_t level);

    // What the client delivered.
    struct Texels;
    void storeLevel(int32_t level, const Texels& texels);
    void storePiece(const Texels& texels, int32_t x, int32_t y, TilePtr* tile);

    const int32_t mnPoolIndex;
    const int32_t mnBytePoolIndex;
    const float4 mvPlaceholder;
    std::unique_ptr<TextureLevel[]> mpLevels; // the finest first
    Ref<TextureCache> mpCache;
    BaseTextureBlockCache* mpPool = nullptr; // of mpCache
    BaseTextureBlockCache* mpBytePool = nullptr;
    Ref<ICallback> mpCallback;
    Load* mpLoad = nullptr;   // while the client is asked for texels
    bool mbFitsBytes = false; // as far as is known
};

} // namespace ZYN
