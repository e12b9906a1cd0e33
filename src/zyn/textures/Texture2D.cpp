#include "zyn/textures/Texture2D.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <new>

#include "zyn/textures/TextureCache.h"
#include "zyn/textures/TextureLevel.h"

namespace ZYN {

Texture2D::Texture2D(int32_t pool, int32_t bytePool, const float4& placeholder)
    : mnPoolIndex(pool), mnBytePoolIndex(bytePool), mvPlaceholder(placeholder) {
    addIntParameter("width", &mnWidth);
    addIntParameter("height", &mnHeight);
}

Texture2D::~Texture2D() { releaseAllTiles(); }

void Texture2D::setTextureCache(const Ref<TextureCache>& cache) {
    releaseAllTiles();
    mpCache = cache;
    mpPool = cache ? cache->getPool(mnPoolIndex) : nullptr;
    mpBytePool = cache ? cache->getPool(mnBytePoolIndex) : nullptr;
    mbFitsBytes = mpBytePool != nullptr;
}

void Texture2D::setCallback(const Ref<ICallback>& callback) {
    mpCallback = callback;
    mbFitsBytes = mpBytePool != nullptr;
    markChanged();
}

void Texture2D::setSize(int32_t width, int32_t height) {
    mnWidth = width;
    mnHeight = height;
    rebuildLevels();
}

void Texture2D::parameterChanged(int) { rebuildLevels(); }

// Halves the size until one or two texels are left. A texture whose levels can't be had has none.
void Texture2D::rebuildLevels() {
    releaseAllTiles();
    mpLevels.reset();
    mnLevelCount = 0;
    markChanged();
    if (mnWidth < 1 || mnHeight < 1) return;

    const auto longest = static_cast<uint32_t>(std::max(mnWidth, mnHeight));
    const int32_t count = std::max(1, static_cast<int32_t>(std::bit_width(longest - 1)));
    std::unique_ptr<TextureLevel[]> levels(new TextureLevel[count]);
    if (!levels) return;
    int32_t width = mnWidth, height = mnHeight;
    for (int32_t level = 0; level < count; ++level) {
        if (!levels[level].setSize(width, height)) return;
        width = width / 2 + width % 2;
        height = height / 2 + height % 2;
    }
    mpLevels = std::move(levels);
    mnLevelCount = count;
}

float4 Texture2D::fetchTexel(float2 uv, int32_t level, FETCH_MODE mode, TEXEL_FILTER filter) const {
    if (mnLevelCount == 0) {
        if (mnWidth > 0 && mnHeight > 0) throw std::bad_alloc(); // there was none for the levels
        return mvPlaceholder;
    }
    level = std::clamp(level, 0, mnLevelCount - 1);
    const TextureLevel& from = mpLevels[level];
    const auto x =
        mode == CLAMP_UV ? from.getX().locateClamped(uv.x) : from.getX().locateWrapped(uv.x);
    const auto y =
        mode == WRAP_UV ? from.getY().locateWrapped(uv.y) : from.getY().locateClamped(uv.y);
    const float2 local{x.mfLocal, y.mfLocal};
    float4 texel;
    if (from.getEntry(x.mnTile, y.mnTile).read(local, filter, &texel)) return texel;
    if (!mpPool) return mvPlaceholder;

    const std::lock_guard lock(mpPool->getLoadLock());
    // The image stays the same; only what is cached of it changes.
    const TextureTile2D* tile =
        const_cast<Texture2D*>(this)->prepareTile(level, x.mnTile, y.mnTile);
    return tile ? tile->read(local, filter) : mvPlaceholder;
}

void Texture2D::releaseAllTiles() {
    for (int32_t level = 0; level < mnLevelCount; ++level)
        for (int32_t y = 0; y < mpLevels[level].getY().getTiles(); ++y)
            for (int32_t x = 0; x < mpLevels[level].getX().getTiles(); ++x) {
                TexTileID& entry = mpLevels[level].getEntry(x, y);
                if (entry.isValid()) ReleaseTile()(entry.mpTile);
            }
}

namespace {

// What depends on a range of the finest level's texels, along one axis of a level. Texels beyond an
// edge are those at the opposite one, which tiles show in their borders.
class ChangedTexels {
public:
    ChangedTexels(int32_t start, int32_t count, const TextureAxis& finest, const TextureAxis& axis)
        : mdSize(axis.getTexels()) {
        if (count < 1) return;
        const int32_t reach = &axis == &finest ? 0 : 2; // coarse texels mix in what lies around
        const double scale = mdSize / finest.getTexels();
        mdBegin = start * scale - reach;
        mdBegin -= std::floor(mdBegin / mdSize) * mdSize;
        mdLength = count * scale + 2 * reach;
    }

    bool isShownBy(int32_t tile) const {
        const double first = double(tile) * TextureTile2D::kInterior - 1;
        const double end = std::min(first + TextureTile2D::kSize, mdSize + 1);
        const auto meets = [&](double begin) { return begin < end && begin + mdLength > first; };
        return mdLength > 0 &&
               (meets(mdBegin - mdSize) || meets(mdBegin) || meets(mdBegin + mdSize));
    }

private:
    const double mdSize;
    double mdBegin = 0;
    double mdLength = 0;
};

} // namespace

void Texture2D::clearCachedTiles(int32_t x, int32_t y, int32_t width, int32_t height) {
    if (mnLevelCount == 0 || !mpPool) return;
    markChanged();
    TracePrint("\t\t\tZYNLOG:Clearing out %d mipmaplevels\n", mnLevelCount);
    for (int32_t level = 0; level < mnLevelCount; ++level) {
        TracePrint("\t\t\tZYNLOG:Level %d\n", level);
        const TextureLevel& from = mpLevels[level];
        const ChangedTexels columns(x, width, mpLevels[0].getX(), from.getX());
        const ChangedTexels rows(y, height, mpLevels[0].getY(), from.getY());
        for (int32_t row = 0; row < from.getY().getTiles(); ++row) {
            if (!rows.isShownBy(row)) continue;
            for (int32_t column = 0; column < from.getX().getTiles(); ++column)
                if (columns.isShownBy(column)) clearTile(level, column, row);
        }
        TracePrint("\t\t\tZYNLOG:Done with Level %d\n", level);
    }
    TracePrint("\t\t\tZYNLOG:Done with clearCachedTiles!\n");
}

void Texture2D::clearTile(int32_t level, int32_t tileX, int32_t tileY) {
    TexTileID& entry = mpLevels[level].getEntry(tileX, tileY);
    TracePrint("\t\t\tZYNLOG:Accessing Tile Pointer for Tile(%d, %d) on  on Level %d...\n", tileX,
               tileY, level);
    if (entry.isValid()) {
        TracePrint("\t\t\tZYNLOG:Clearing Tile(%d, %d) on  on Level %d\n", tileX, tileY, level);
        TracePrint("\t\t\tMoving Tile To Front\n");
        ReleaseTile()(entry.mpTile);
    }
    TracePrint("\t\t\tZYNLOG: Final Clearing Tile(%d, %d) on  on Level %d\n", tileX, tileY, level);
    TracePrint("\t\t\tZYNLOG: Done With Tile(%d, %d) on  on Level %d\n", tileX, tileY, level);
}

} // namespace ZYN
