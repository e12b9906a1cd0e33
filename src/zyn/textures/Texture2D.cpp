#include "zyn/textures/Texture2D.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "zyn/textures/TextureCache.h"
#include "zyn/textures/TextureLevel.h"

namespace ZYN {

Texture2D::Texture2D(int32_t pool, const float4& placeholder)
    : mnPoolIndex(pool), mvPlaceholder(placeholder) {
    addIntParameter("width", &mnWidth);
    addIntParameter("height", &mnHeight);
}

Texture2D::~Texture2D() { releaseAllTiles(); }

void Texture2D::setTextureCache(const Ref<TextureCache>& cache) {
    releaseAllTiles();
    mpCache = cache;
    mpPool = cache ? cache->getPool(mnPoolIndex) : nullptr;
}

void Texture2D::setCallback(const Ref<ICallback>& callback) {
    mpCallback = callback;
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
    if (mnLevelCount == 0) return mvPlaceholder;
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
                if (entry.isValid()) mpPool->releaseTile(entry.mpTile);
            }
}

namespace {

// Consecutive tiles along one axis, which go round at the texture's edge.
struct TileRange {
    int32_t first;
    int32_t count;
};

// The tiles of a level that depend on `count` texels of the finest level from `start` on.
TileRange TilesThatShow(int32_t start, int32_t count, const TextureAxis& finest,
                        const TextureAxis& axis) {
    // A tile shows one texel around it. Coarse texels also mix in what lies next to them.
    const int32_t reach = &axis == &finest ? 1 : 2;
    const double scale = static_cast<double>(axis.getTexels()) / finest.getTexels();
    const double begin = start * scale - reach;
    const double end = (static_cast<double>(start) + count) * scale + reach;
    const double first = std::floor(begin / TextureTile2D::kInterior);
    const double last = std::ceil(end / TextureTile2D::kInterior);
    const double tiles = axis.getTiles();
    return {static_cast<int32_t>(first - std::floor(first / tiles) * tiles),
            static_cast<int32_t>(std::clamp(last - first, 0.0, tiles))};
}

} // namespace

void Texture2D::clearCachedTiles(int32_t x, int32_t y, int32_t width, int32_t height) {
    if (mnLevelCount == 0 || !mpPool) return;
    markChanged();
    TracePrint("\t\t\tZYNLOG:Clearing out %d mipmaplevels\n", mnLevelCount);
    for (int32_t level = 0; level < mnLevelCount; ++level) {
        TracePrint("\t\t\tZYNLOG:Level %d\n", level);
        const TextureLevel& from = mpLevels[level];
        const TileRange columns = TilesThatShow(x, width, mpLevels[0].getX(), from.getX());
        const TileRange rows = TilesThatShow(y, height, mpLevels[0].getY(), from.getY());
        for (int32_t j = 0; j < rows.count; ++j)
            for (int32_t i = 0; i < columns.count; ++i)
                clearTile(level, (columns.first + i) % from.getX().getTiles(),
                          (rows.first + j) % from.getY().getTiles());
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
        mpPool->releaseTile(entry.mpTile);
    }
    TracePrint("\t\t\tZYNLOG: Final Clearing Tile(%d, %d) on  on Level %d\n", tileX, tileY, level);
    TracePrint("\t\t\tZYNLOG: Done With Tile(%d, %d) on  on Level %d\n", tileX, tileY, level);
}

} // namespace ZYN
