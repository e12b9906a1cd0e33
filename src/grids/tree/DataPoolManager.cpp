/*
 * Links data pools and their manager in both directions, so that either side can be destroyed
 * first.
 */
#include "grids/tree/DataPoolManager.h"

namespace GRZ {

TreeDataPoolBase::~TreeDataPoolBase() {
    if (fManager) std::erase(fManager->fPools, this);
}

DataPoolManager::~DataPoolManager() {
    for (TreeDataPoolBase* pool : fPools)
        pool->fManager = nullptr;
}

bool DataPoolManager::AddPool(TreeDataPoolBase* pool) {
    if (pool->fManager || !pool->Resize(fNodeCapacity)) return false;
    fPools.push_back(pool);
    pool->fManager = this;
    return true;
}

bool DataPoolManager::SetNodeCapacity(uint32_t capacity) {
    // Pools ahead of a failing one keep their new size; only the common capacity stays old.
    for (TreeDataPoolBase* pool : fPools)
        if (!pool->Resize(capacity)) return false;
    fNodeCapacity = capacity;
    return true;
}

} // namespace GRZ
