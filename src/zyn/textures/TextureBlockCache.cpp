#include "zyn/textures/TextureBlockCache.h"

#include "zyn/textures/TexTileID.h"
#include "zyn/textures/TextureCache.h"

namespace ZYN {

static void InsertAfter(LinkedListItem* place, LinkedListItem* item) {
    item->mpPrev = place;
    item->mpNext = place->mpNext;
    place->mpNext->mpPrev = item;
    place->mpNext = item;
}

static void Remove(LinkedListItem* item) {
    item->mpPrev->mpNext = item->mpNext;
    item->mpNext->mpPrev = item->mpPrev;
}

static bool IsFree(const TextureTile2D* tile) { return !tile->mpOwner && !tile->mbFilling; }

std::recursive_mutex& BaseTextureBlockCache::getLoadLock() const { return mpOwner->mLoadLock; }

void BaseTextureBlockCache::lockSecond() const { mpOwner->mSecondLock.lock(); }

void BaseTextureBlockCache::unlockSecond() const { mpOwner->mSecondLock.unlock(); }

bool BaseTextureBlockCache::keepBlock(void* memory, uint64_t bytes) {
    if (!mBlocks.push(memory)) {
        AlignedFree(memory);
        return false;
    }
    mpOwner->mnUsedBytes += bytes;
    return true;
}

void BaseTextureBlockCache::addTile(TextureTile2D* tile) {
    tile->mnID = mnNextTileID++;
    tile->mpPool = this;
    InsertAfter(&mList, tile);
}

void BaseTextureBlockCache::ensureFreeTile() {
    const bool empty = mList.mpNext == &mList;
    if (!empty && IsFree(static_cast<TextureTile2D*>(mList.mpNext))) return;
    if (mpOwner->isOverBudget() && mBlocks.getSize() >= kMinBlocks) return;
    addBlock();
}

// A tile that took many others to fill is passed over as many times. Otherwise a small cache would
// drop the coarse levels while it loads the fine ones for them, and begin again for each texel.
TextureTile2D* BaseTextureBlockCache::findReusableTile() {
    for (;;) {
        LinkedListItem* item = mList.mpNext;
        while (item != &mList && static_cast<TextureTile2D*>(item)->mbFilling)
            item = item->mpNext;
        if (item == &mList) return nullptr;
        auto* tile = static_cast<TextureTile2D*>(item);
        if (tile->mnSpared == 0) return tile;
        --tile->mnSpared;
        touchTile(tile);
    }
}

void BaseTextureBlockCache::unlinkTile(TextureTile2D* tile) {
    if (!tile->mpOwner) return;
    tile->mpOwner->mnID.store(0, std::memory_order_relaxed);
    tile->mpOwner = nullptr;
    tile->mnID.store(mnNextTileID++, std::memory_order_relaxed);
}

TextureTile2D* BaseTextureBlockCache::getTile() {
    ensureFreeTile();
    TextureTile2D* tile = findReusableTile();
    if (!tile) return nullptr;
    unlinkTile(tile);
    // Whoever is reading the tile at this moment must see the new identifier if it sees any texel
    // that is written from now on.
    std::atomic_thread_fence(std::memory_order_release);
    tile->mbFilling = true;
    touchTile(tile);
    return tile;
}

void BaseTextureBlockCache::linkTile(TextureTile2D* pTile, TexTileID* entry, int32_t cost) {
    // A client that reads the texture while it delivers texels can have filled the entry already.
    if (entry->isValid()) ReleaseTile()(entry->mpTile);
    pTile->mpOwner = entry;
    pTile->mnSpared = cost - 1;
    pTile->mbFilling = false;
    entry->mpTile.store(pTile, std::memory_order_relaxed);
    entry->mnID.store(pTile->mnID, std::memory_order_release);
    touchTile(pTile);
}

void BaseTextureBlockCache::touchTile(TextureTile2D* pTile) {
    ZYN_QEL_ASSERT(pTile);
    if (!pTile) return;
    Remove(pTile);
    InsertAfter(mList.mpPrev, pTile);
}

void BaseTextureBlockCache::releaseTile(TextureTile2D* pTile) {
    ZYN_QEL_ASSERT(pTile);
    if (!pTile) return;
    unlinkTile(pTile);
    pTile->mbFilling = false;
    pTile->mnSpared = 0;
    Remove(pTile);
    InsertAfter(&mList, pTile);
}

void BaseTextureBlockCache::clear() {
    for (LinkedListItem* item = mList.mpNext; item != &mList; item = item->mpNext) {
        TexTileID* entry = static_cast<TextureTile2D*>(item)->mpOwner;
        if (entry) entry->mnID = 0;
    }
    mList.mpPrev = mList.mpNext = &mList;
    for (void* block : mBlocks)
        AlignedFree(block);
    mBlocks.clear();
    mnNextTileID = 1;
}

} // namespace ZYN
