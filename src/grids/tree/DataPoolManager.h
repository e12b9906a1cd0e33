#pragma once

#include <cstdint>
#include <vector>

namespace GRZ {

class DataPoolManager;

// An array with one element per node of a tree. Its destructor removes it from the manager.
class TreeDataPoolBase {
public:
    TreeDataPoolBase() = default;
    TreeDataPoolBase(const TreeDataPoolBase&) = delete;
    TreeDataPoolBase& operator=(const TreeDataPoolBase&) = delete;
    virtual ~TreeDataPoolBase();

    virtual const char* GetName() const = 0;

    // Makes room for `count` elements. Old ones keep their values, new ones are undefined. False
    // without memory; the array is unchanged then.
    virtual bool Resize(uint32_t count) = 0;

private:
    friend class DataPoolManager;
    DataPoolManager* fManager = nullptr;
};

// Keeps all registered arrays as long as the range of node ids.
class DataPoolManager {
public:
    DataPoolManager() = default;
    DataPoolManager(const DataPoolManager&) = delete;
    DataPoolManager& operator=(const DataPoolManager&) = delete;
    ~DataPoolManager();

    // Resizes the pool to the existing ids, and from then on with every growth. False if the pool
    // already has a manager or there is no memory; it isn't registered then.
    bool AddPool(TreeDataPoolBase* pool);

    // All ids in use are below this.
    uint32_t GetNodeCapacity() const { return fNodeCapacity; }

protected:
    // All pools or none: false, with the capacity unchanged, if one of them can't grow.
    bool SetNodeCapacity(uint32_t capacity);

private:
    friend class TreeDataPoolBase;

    std::vector<TreeDataPoolBase*> fPools;
    uint32_t fNodeCapacity = 0;
};

} // namespace GRZ
