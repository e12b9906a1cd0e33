#pragma once

#include <type_traits>

#include "grids/tree/DataPoolManager.h"
#include "grids/tree/TreeTypes.h"
#include "grids/tree/VadozadAllocator.h"

namespace GRZ {

// One T per node of a tree with blocks of BlockSize ids.
template <typename T, uint32_t BlockSize>
class TreeDataPool final : public TreeDataPoolBase {
    static_assert(std::is_trivially_copyable_v<T>, "elements move as bytes");

public:
    explicit TreeDataPool(DataPoolManager* manager = nullptr, const char* name = nullptr)
        : fMemory(name) {
        if (manager) manager->AddPool(this);
    }

    const char* GetName() const override { return fMemory.GetName(); }
    bool Resize(uint32_t count) override {
        return fMemory.EnsureCapacity(uint64_t(count) * sizeof(T));
    }

    // In whole blocks.
    uint64_t GetCount() const {
        return fMemory.GetCapacity() / (BlockSize * sizeof(T)) * BlockSize;
    }

    // Growing the tree moves the elements: don't keep addresses across a Subdivide().
    T* GetData() const { return static_cast<T*>(fMemory.GetData()); }
    T* ElementAt(TreeNodeId id) const { return GetData() + id; }
    T& operator[](TreeNodeId id) { return *ElementAt(id); }
    const T& operator[](TreeNodeId id) const { return *ElementAt(id); }

private:
    VadozadAllocator fMemory;
};

} // namespace GRZ
