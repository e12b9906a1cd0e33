#pragma once

#include <memory>
#include <mutex>
#include <new>

#include "zyn/core/memory/GrowableArray.h"
#include "zyn/textures/TextureTile2D.h"

namespace ZYN {

class TextureCache;

// Gives a tile back to its pool unless somebody links it to an entry.
struct ReleaseTile {
    void operator()(TextureTile2D* tile) const;
};
using TilePtr = std::unique_ptr<TextureTile2D, ReleaseTile>;

// A pool of tiles of one kind. It grows by blocks for as long as the cache's budget allows; then
// the tile that was loaded longest ago goes to whoever needs one.
// While a render runs everything here needs the load lock, and no tile is ever freed.
class BaseTextureBlockCache {
public:
    static constexpr int32_t kTilesPerBlock = 16;

    // A texture that is read at a coarse level fills a tile of each level at the same time, so a
    // pool grows to this size whatever the budget.
    static constexpr int32_t kMinBlocks = 4;

    explicit BaseTextureBlockCache(TextureCache* owner) : mpOwner(owner) {}
    BaseTextureBlockCache(const BaseTextureBlockCache&) = delete;
    BaseTextureBlockCache& operator=(const BaseTextureBlockCache&) = delete;

    // A tile to fill. Nobody else gets it before linkTile() or releaseTile(). Null when there is no
    // memory.
    TextureTile2D* getTile();

    // The tile is filled: from now on the entry refers to it. `cost` is the number of tiles that it
    // takes to do that again.
    void linkTile(TextureTile2D* pTile, TexTileID* entry, int32_t cost);

    void touchTile(TextureTile2D* pTile);   // to be reused last
    void releaseTile(TextureTile2D* pTile); // holds nothing any more: to be reused first

    // Between renders only: frees all tiles, and empties the entries that refer to them.
    void clear();

    // One lock for all pools of a cache. A thread that holds it may take it again, as clients read
    // textures while they deliver texels.
    std::recursive_mutex& getLoadLock() const;
    void lockLoad() const { getLoadLock().lock(); }
    void unlockLoad() const { getLoadLock().unlock(); }

    // For callers who need another lock with the cache: the library itself never takes this one.
    void lockSecond() const;
    void unlockSecond() const;

    // A tile full of placeholders that belongs to no texture. Null when there is no memory.
    virtual TextureTile2D* getDummyTile() = 0;

protected:
    ~BaseTextureBlockCache() = default;

    virtual void addBlock() = 0;

    // `memory` comes from AlignedAlloc(). False when there was no memory to note it.
    bool keepBlock(void* memory, uint64_t bytes);
    void addTile(TextureTile2D* tile);

private:
    void ensureFreeTile();
    TextureTile2D* findReusableTile();
    void unlinkTile(TextureTile2D* tile);

    TextureCache* const mpOwner;
    uint32_t mnNextTileID = 1;
    GrowableArray<void*> mBlocks;
    LinkedListItem mList; // a ring: the tile after it is reused first, the one before it last
};

inline void ReleaseTile::operator()(TextureTile2D* tile) const { tile->mpPool->releaseTile(tile); }

template <class Tile>
class TextureBlockCache final : public BaseTextureBlockCache {
public:
    using BaseTextureBlockCache::BaseTextureBlockCache;
    ~TextureBlockCache() {
        if (mpDummyTile) AlignedFree(mpDummyTile);
    }

    TextureTile2D* getDummyTile() override {
        if (mpDummyTile) return mpDummyTile;
        void* memory = AlignedAlloc(sizeof(Tile), alignof(Tile));
        if (!memory) return nullptr;
        mpDummyTile = new (memory) Tile;
        mpDummyTile->fillPlaceholder();
        return mpDummyTile;
    }

private:
    void addBlock() override {
        constexpr uint64_t kBytes = kTilesPerBlock * sizeof(Tile);
        void* memory = AlignedAlloc(kBytes, alignof(Tile));
        if (!memory || !keepBlock(memory, kBytes)) return;
        for (int32_t i = 0; i < kTilesPerBlock; ++i)
            addTile(new (static_cast<Tile*>(memory) + i) Tile);
    }

    Tile* mpDummyTile = nullptr; // made when somebody asks for it
};

} // namespace ZYN
