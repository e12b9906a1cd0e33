// How tiles get their texels: the finest level's from the client, the others' from there too or
// from the next finer level. All of this runs under the cache's load lock.
#include <algorithm>
#include <array>
#include <new>
#include <utility>

#include "zyn/textures/TextureCache.h"
#include "zyn/textures/TextureLevel.h"

namespace ZYN {

static constexpr int32_t kInterior = TextureTile2D::kInterior;

// The tiles that have to be loaded for one of a level: up to 4 x 4 of the next finer one, and so
// on. From the third level on the number makes no difference.
static constexpr int32_t kFillCost[] = {1, 16, 256};

// Pixels of the client's; strides are in bytes.
struct Texture2D::Texels {
    int32_t mnWidth, mnHeight, mnPixelStride, mnRowStride;
    const char* mpFirst;

    const char* at(int32_t x, int32_t y) const {
        return mpFirst + int64_t(y) * mnRowStride + int64_t(x) * mnPixelStride;
    }
    Texels part(int32_t x, int32_t y, int32_t width, int32_t height) const {
        return {width, height, mnPixelStride, mnRowStride, at(x, y)};
    }
};

// What the client is asked for: a tile comes in up to nine pieces.
struct Texture2D::Load {
    explicit Load(Load*& current) : mpCurrent(current), mpOuter(std::exchange(current, this)) {}
    ~Load() { mpCurrent = mpOuter; }

    // False when the client doesn't deliver.
    bool request(ICallback& client, ITexture2D::ICallbackHandler* handler,
                 const TextureRequest& request) {
        mRequest = request;
        mbDelivered = false;
        client.loadRegion(mRequest, handler, false);
        return mbDelivered;
    }

    TextureRequest mRequest{};
    TilePtr mTile;            // of level 0
    int32_t mnX = 0, mnY = 0; // where the piece belongs in it
    bool mbDelivered = false;

private:
    Load*& mpCurrent;
    Load* const mpOuter; // when the client reads this texture while it delivers texels
};

static TilePtr TakeTile(BaseTextureBlockCache& pool) {
    TilePtr tile(pool.getTile());
    if (!tile) throw std::bad_alloc();
    return tile;
}

static const TextureTile2D* Link(TilePtr tile, TexTileID* entry, int32_t cost) {
    TextureTile2D* const linked = tile.release();
    linked->mpPool->linkTile(linked, entry, cost);
    return linked;
}

const TextureTile2D* Texture2D::prepareTile(int32_t level, int32_t tileX, int32_t tileY) {
    TexTileID& entry = mpLevels[level].getEntry(tileX, tileY);
    if (!entry.isValid()) {
        if (!mpCallback) return nullptr;
        // A small cache may have dropped the tile again for the last ones of its level.
        if (level > 0 && loadLevel(level) && entry.isValid()) return entry.mpTile;
        // The client may throw: a tile goes back to its pool unless it is filled.
        TilePtr tile =
            level == 0 ? loadBaseTile(tileX, tileY) : buildCoarseTile(level, tileX, tileY);
        return tile ? Link(std::move(tile), &entry, kFillCost[std::min(level, 2)]) : nullptr;
    }
    TextureTile2D* const tile = entry.mpTile;
    tile->mpPool->touchTile(tile);
    return tile;
}

namespace {

// Consecutive texels along one axis: where they lie in the image, and in the tile.
struct Span {
    int32_t source;
    int32_t tile;
    int32_t count;
};

// What a tile holds along one axis, its border included. The border goes round at the image's edge.
std::array<Span, 3> SpansOfTile(int32_t tile, int32_t imageSize) {
    const int64_t first = int64_t(tile) * kInterior - 1;
    const int64_t end = std::min<int64_t>(first + TextureTile2D::kSize, int64_t(imageSize) + 1);
    const auto from = static_cast<int32_t>(std::max<int64_t>(first, 0));
    const auto to = static_cast<int32_t>(std::min<int64_t>(end, imageSize));
    const auto before = static_cast<int32_t>(from - first);
    return {{{imageSize - 1, 0, before},
             {from, before, to - from},
             {0, before + to - from, static_cast<int32_t>(end - to)}}};
}

} // namespace

TilePtr Texture2D::loadBaseTile(int32_t tileX, int32_t tileY) {
    Load load(mpLoad);
    for (const Span& x : SpansOfTile(tileX, mnWidth)) {
        for (const Span& y : SpansOfTile(tileY, mnHeight)) {
            if (x.count == 0 || y.count == 0) continue;
            load.mnX = x.tile;
            load.mnY = y.tile;
            if (!load.request(*mpCallback, this, {x.source, y.source, x.count, y.count, 0}))
                return nullptr;
        }
    }
    return std::move(load.mTile);
}

// False when the client doesn't make the level, or doesn't deliver it.
bool Texture2D::loadLevel(int32_t level) {
    const int32_t width = mpLevels[level].getX().getTexels();
    const int32_t height = mpLevels[level].getY().getTexels();
    return mpCallback->makesLevel(width, height) &&
           Load(mpLoad).request(*mpCallback, this, {0, 0, width, height, level});
}

void Texture2D::setPixels(int32_t bytesPerPixel, int32_t rowStride, const void* firstPixel) {
    if (!mpLoad || !firstPixel) return;
    const TextureRequest& request = mpLoad->mRequest;
    const Texels texels = {request.mnWidth, request.mnHeight, bytesPerPixel, rowStride,
                           static_cast<const char*>(firstPixel)};
    if (request.mnLevel > 0)
        storeLevel(request.mnLevel, texels);
    else
        storePiece(texels, mpLoad->mnX, mpLoad->mnY, &mpLoad->mTile);
    mpLoad->mbDelivered = true;
}

void Texture2D::storeLevel(int32_t level, const Texels& texels) {
    const TextureAxis &axisX = mpLevels[level].getX(), &axisY = mpLevels[level].getY();
    for (int32_t tileY = 0; tileY < axisY.getTiles(); ++tileY)
        for (int32_t tileX = 0; tileX < axisX.getTiles(); ++tileX) {
            TexTileID& entry = mpLevels[level].getEntry(tileX, tileY);
            if (entry.isValid()) continue;
            TilePtr tile;
            for (const Span& x : SpansOfTile(tileX, axisX.getTexels()))
                for (const Span& y : SpansOfTile(tileY, axisY.getTexels()))
                    if (x.count > 0 && y.count > 0)
                        storePiece(texels.part(x.source, y.source, x.count, y.count), x.tile,
                                   y.tile, &tile);
            Link(std::move(tile), &entry, axisX.getTiles() * axisY.getTiles());
        }
}

// Puts the texels to (x, y) of a tile, which is taken from a pool if there is none yet. A tile of
// bytes is exchanged when one comes that doesn't fit.
void Texture2D::storePiece(const Texels& texels, int32_t x, int32_t y, TilePtr* tile) {
    const TextureRequest size = {0, 0, texels.mnWidth, texels.mnHeight, 0};
    const bool isNew = !*tile;
    if (mbFitsBytes && (isNew || (*tile)->mpPool == mpBytePool)) {
        if (isNew) *tile = TakeTile(*mpBytePool);
        mbFitsBytes = (*tile)->loadFloats(x, y, size, texels.mnPixelStride, texels.mnRowStride,
                                          texels.mpFirst);
        if (mbFitsBytes) return;
    }
    if (isNew || (*tile)->mpPool != mpPool) {
        TilePtr kept = TakeTile(*mpPool);
        for (int32_t j = 0; j < TextureTile2D::kSize && !isNew; ++j)
            for (int32_t i = 0; i < TextureTile2D::kSize; ++i)
                kept->set(i, j, (*tile)->get(i, j));
        *tile = std::move(kept);
    }
    (*tile)->loadTile(x, y, size, texels.mnPixelStride, texels.mnRowStride, texels.mpFirst);
}

namespace {

// The texels of the next finer level that a coarse tile's cover, along one axis.
class FinerTexels {
public:
    FinerTexels(int32_t tile, const TextureAxis& axis, const TextureAxis& finer) {
        const int32_t size = axis.getTexels(), finerSize = finer.getTexels();
        const int64_t first = int64_t(tile) * kInterior - 1;
        mnCount = static_cast<int32_t>(
            std::min<int64_t>(TextureTile2D::kSize, int64_t(size) + 1 - first));
        // In double precision: between levels of exactly twice the size, the four texels must get
        // equal shares.
        const double width = static_cast<double>(finerSize) / size;
        for (int32_t i = 0; i < mnCount; ++i) {
            const auto texel = static_cast<double>((first + i + size) % size);
            cover(texel * width, (texel + 1) * width, finer, i);
        }
    }

    int32_t getCount() const { return mnCount; }
    int32_t getTile(int32_t i) const { return mTiles[i]; }
    const TexelCover& getCover(int32_t i) const { return mCovers[i]; }

    // The end of the texels from `begin` on that lie in the same finer tile.
    int32_t endOfRun(int32_t begin) const {
        int32_t end = begin + 1;
        while (end < mnCount && mTiles[end] == mTiles[begin])
            ++end;
        return end;
    }

private:
    // At most two texels wide, so it ends within the border of the tile that holds its middle.
    void cover(double begin, double end, const TextureAxis& finer, int32_t i) {
        const int32_t middle =
            std::min(static_cast<int32_t>((begin + end) / 2), finer.getTexels() - 1);
        mTiles[i] = middle / kInterior;
        TexelCover& cover = mCovers[i] = {};
        for (int32_t texel = middle - 1; texel <= middle + 1; ++texel) {
            const double share = std::min(end, texel + 1.0) - std::max(begin, double(texel));
            if (share <= kNothing) continue;
            if (cover.mnCount == 0) cover.mnFirst = texel - mTiles[i] * kInterior + 1;
            cover.mShares[cover.mnCount++] = static_cast<float>(share / (end - begin));
        }
    }

    static constexpr double kNothing = 1e-6; // no more than rounding

    int32_t mnCount;
    int32_t mTiles[TextureTile2D::kSize];
    TexelCover mCovers[TextureTile2D::kSize];
};

} // namespace

// Goes by finer tiles, not by texels: each is needed once, so a small cache doesn't load it again
// for every row.
TilePtr Texture2D::buildCoarseTile(int32_t level, int32_t tileX, int32_t tileY) {
    const TextureLevel& to = mpLevels[level];
    const TextureLevel& from = mpLevels[level - 1];
    const FinerTexels x(tileX, to.getX(), from.getX());
    const FinerTexels y(tileY, to.getY(), from.getY());
    // Bytes are cut off, and the image would darken from level to level.
    const float4 rounding(mpBytePool ? 0.0f : 0.5f / 255);

    TilePtr tile = TakeTile(*mpPool);
    for (int32_t top = 0, bottom; top < y.getCount(); top = bottom) {
        bottom = y.endOfRun(top);
        for (int32_t left = 0, right; left < x.getCount(); left = right) {
            right = x.endOfRun(left);
            const TextureTile2D* finer = prepareTile(level - 1, x.getTile(left), y.getTile(top));
            if (!finer) return nullptr;
            for (int32_t j = top; j < bottom; ++j)
                for (int32_t i = left; i < right; ++i)
                    tile->set(i, j, finer->getMean(x.getCover(i), y.getCover(j)) + rounding);
        }
    }
    return tile;
}

} // namespace ZYN
