/*
 * Empties all pools of a cache together, so that its byte count can restart at zero, and looks
 * pools up by index.
 */
#include "zyn/textures/TextureCache.h"

namespace ZYN {

void TextureCache::setBudget(uint64_t bytes) {
    if (mnUsedBytes > bytes) flush();
    mnBudgetBytes = bytes;
}

void TextureCache::flush() {
    for (BaseTextureBlockCache* pool : mPools)
        pool->clear();
    mnUsedBytes = 0;
}

BaseTextureBlockCache* TextureCache::getPool(int32_t index) {
    return index >= 0 && index < POOL_COUNT ? mPools[index] : nullptr;
}

} // namespace ZYN
