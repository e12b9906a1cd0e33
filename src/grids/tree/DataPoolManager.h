#pragma once

#include <cstdint>
#include <vector>

namespace GRZ {

class DataPoolManager;

// An array with one element for each node of a tree. It leaves its manager when it is destroyed.
class TreeDataPoolBase {
public:
    TreeDataPoolBase() = default;
    TreeDataPoolBase(const TreeDataPoolBase&) = delete;
    TreeDataPoolBase& operator=(const TreeDataPoolBase&) = delete;
    virtual ~TreeDataPoolBase();

    virtual const char* GetName() const = 0;

    // Makes room for `count` elements. Old ones keep their values, new ones have none yet. False
    // without memory; the array is then as it was.
    virtual bool Resize(uint32_t count) = 0;

private:
    friend class DataPoolManager;
    DataPoolManager* fManager = nullptr;
};

// Keeps every registered array as long as the range of node ids.
class DataPoolManager {
public:
    DataPoolManager() = default;
    DataPoolManager(const DataPoolManager&) = delete;
    DataPoolManager& operator=(const DataPoolManager&) = delete;
    ~DataPoolManager();

    // Sizes the pool for the ids that exist, and from then on with every growth. False when the
    // pool has a manager already or there is no memory for it; it isn't registered then.
    bool AddPool(TreeDataPoolBase* pool);

    // Ids below this number can be in use.
    uint32_t GetNodeCapacity() const { return fNodeCapacity; }

protected:
    // All pools or none: false, and the capacity unchanged, when one of them can't grow.
    bool SetNodeCapacity(uint32_t capacity);

private:
    friend class TreeDataPoolBase;

    std::vector<TreeDataPoolBase*> fPools;
    uint32_t fNodeCapacity = 0;
};

} // namespace GRZ
