#pragma once

#include "grids/tree/TreeTypes.h"
#include "grids/tree/VadozadAllocator.h"

namespace GRZ {

// A list of nodes that grows like the arrays of a tree.
class TreeIdList {
public:
    // False, with the list unchanged, without memory.
    bool Append(TreeNodeId id) {
        const uint64_t needed = (uint64_t(fCount) + 1) * sizeof(TreeNodeId);
        if (needed > fMemory.GetCapacity() && !fMemory.EnsureCapacity(2 * needed)) return false;
        begin()[fCount++] = id;
        return true;
    }
    void Clear() { fCount = 0; }

    uint32_t GetCount() const { return fCount; }
    TreeNodeId* begin() const { return static_cast<TreeNodeId*>(fMemory.GetData()); }
    TreeNodeId* end() const { return begin() + fCount; }

private:
    VadozadAllocator fMemory;
    uint32_t fCount = 0;
};

} // namespace GRZ
