// How tiles get their texels: the finest level's from the client, the others' from the next finer
// level. All of this runs under the cache's load lock.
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

// A tile on its way in from the client, who delivers it in up to nine pieces.
struct Texture2D::TileLoad {
    TileLoad(TextureTile2D& tile, TileLoad*& current)
        : mTile(tile), mpCurrent(current), mpOuter(std::exchange(current, this)) {}
    ~TileLoad() { mpCurrent = mpOuter; }

    TextureTile2D& mTile;
    TextureRequest mRequest{};
    int32_t mnDstX = 0;
    int32_t mnDstY = 0;
    bool mbDelivered = false; // what the latest request asked for

private:
    TileLoad*& mpCurrent;
    TileLoad* const mpOuter; // when the client reads this texture while it delivers texels
};

const TextureTile2D* Texture2D::prepareTile(int32_t level, int32_t tileX, int32_t tileY) {
    TexTileID& entry = mpLevels[level].getEntry(tileX, tileY);
    if (entry.isValid()) {
        mpPool->touchTile(entry.mpTile);
        return entry.mpTile;
    }
    if (!mpCallback) return nullptr;

    // The client may throw: the tile goes back to the pool unless it is filled.
    const auto release = [this](TextureTile2D* tile) { mpPool->releaseTile(tile); };
    std::unique_ptr<TextureTile2D, decltype(release)> tile(mpPool->getTile(), release);
    if (!tile) throw std::bad_alloc();
    const bool filled = level == 0 ? loadBaseTile(*tile, tileX, tileY)
                                   : buildCoarseTile(*tile, level, tileX, tileY);
    if (!filled) return nullptr;
    mpPool->linkTile(tile.get(), &entry, kFillCost[std::min(level, 2)]);
    return tile.release();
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

bool Texture2D::loadBaseTile(TextureTile2D& tile, int32_t tileX, int32_t tileY) {
    TileLoad load(tile, mpLoad);
    for (const Span& x : SpansOfTile(tileX, mnWidth)) {
        for (const Span& y : SpansOfTile(tileY, mnHeight)) {
            if (x.count == 0 || y.count == 0) continue;
            load.mRequest = {x.source, y.source, x.count, y.count, 0};
            load.mnDstX = x.tile;
            load.mnDstY = y.tile;
            load.mbDelivered = false;
            mpCallback->loadRegion(load.mRequest, this, false);
            if (!load.mbDelivered) return false;
        }
    }
    return true;
}

void Texture2D::setPixels(int32_t bytesPerPixel, int32_t rowStride, const void* firstPixel) {
    if (!mpLoad || !firstPixel) return;
    mpLoad->mTile.loadTile(mpLoad->mnDstX, mpLoad->mnDstY, mpLoad->mRequest, bytesPerPixel,
                           rowStride, firstPixel);
    mpLoad->mbDelivered = true;
}

namespace {

// Where a coarse tile's texels lie in the next finer level, along one axis.
class FinerPositions {
public:
    FinerPositions(int32_t tile, const TextureAxis& axis, const TextureAxis& finer) {
        const int32_t size = axis.getTexels(), finerSize = finer.getTexels();
        const int64_t first = int64_t(tile) * kInterior - 1;
        mnCount = static_cast<int32_t>(
            std::min<int64_t>(TextureTile2D::kSize, int64_t(size) + 1 - first));
        for (int32_t i = 0; i < mnCount; ++i) {
            // In double precision: between levels of exactly twice the size, the four texels must
            // get equal weights.
            double position = (static_cast<double>(first + i) + 0.5) * finerSize / size;
            if (position < 0) position += finerSize;
            if (position >= finerSize) position -= finerSize;
            mTiles[i] = std::min(static_cast<int32_t>(position / kInterior), finer.getTiles() - 1);
            mLocals[i] = static_cast<float>(position - double(mTiles[i]) * kInterior);
        }
    }

    int32_t getCount() const { return mnCount; }
    int32_t getTile(int32_t i) const { return mTiles[i]; }
    float getLocal(int32_t i) const { return mLocals[i]; }

    // The end of the texels from `begin` on that lie in the same finer tile.
    int32_t endOfRun(int32_t begin) const {
        int32_t end = begin + 1;
        while (end < mnCount && mTiles[end] == mTiles[begin])
            ++end;
        return end;
    }

private:
    int32_t mnCount;
    int32_t mTiles[TextureTile2D::kSize];
    float mLocals[TextureTile2D::kSize];
};

} // namespace

// Goes by finer tiles, not by texels: each is needed once, so a small cache doesn't load it again
// for every row.
bool Texture2D::buildCoarseTile(TextureTile2D& tile, int32_t level, int32_t tileX, int32_t tileY) {
    const TextureLevel& to = mpLevels[level];
    const TextureLevel& from = mpLevels[level - 1];
    const FinerPositions x(tileX, to.getX(), from.getX());
    const FinerPositions y(tileY, to.getY(), from.getY());

    for (int32_t top = 0, bottom; top < y.getCount(); top = bottom) {
        bottom = y.endOfRun(top);
        for (int32_t left = 0, right; left < x.getCount(); left = right) {
            right = x.endOfRun(left);
            const TextureTile2D* finer = prepareTile(level - 1, x.getTile(left), y.getTile(top));
            if (!finer) return false;
            for (int32_t j = top; j < bottom; ++j)
                for (int32_t i = left; i < right; ++i)
                    tile.set(i, j, finer->getBilinear({x.getLocal(i), y.getLocal(j)}));
        }
    }
    return true;
}

} // namespace ZYN
