#pragma once

#include "zyn/core/objects/RefCountedObject.h"
#include "zyn/textures/TextureBlockCache.h"
#include "zyn/textures/TextureTiles.h"

namespace ZYN {

// The pools of a texture cache, one for each image class.
enum TILE_POOL : int32_t { POOL_1UB, POOL_2UB, POOL_4UB, POOL_1F, POOL_2F, POOL_4F, POOL_COUNT };

// Owns all texels that a context's textures hold in memory.
class TextureCache : public RefCountedObject {
public:
    ~TextureCache() override { flush(); }

    // Both between renders only. The cache is emptied when it holds more than the new budget.
    void setBudget(uint64_t bytes);
    void flush();

    // Null for an index that no pool has.
    BaseTextureBlockCache* getPool(int32_t index);

private:
    friend class BaseTextureBlockCache;

    static constexpr uint64_t kDefaultBudget = 3'200'000'000;

    bool isOverBudget() const { return mnUsedBytes > mnBudgetBytes; }

    uint64_t mnUsedBytes = 0;
    uint64_t mnBudgetBytes = kDefaultBudget;
    std::recursive_mutex mLoadLock;
    std::recursive_mutex mSecondLock;

    // Of two channels only the first is kept.
    TextureBlockCache<TextureTile2D1ub> mPool1ub{this};
    TextureBlockCache<TextureTile2D1ub> mPool2ub{this};
    TextureBlockCache<TextureTile2D4ub> mPool4ub{this};
    TextureBlockCache<TextureTile2D1f> mPool1f{this};
    TextureBlockCache<TextureTile2D1f> mPool2f{this};
    TextureBlockCache<TextureTile2D4f> mPool4f{this};
    BaseTextureBlockCache* const mPools[POOL_COUNT] = {&mPool1ub, &mPool2ub, &mPool4ub,
                                                       &mPool1f,  &mPool2f,  &mPool4f};
};

} // namespace ZYN
