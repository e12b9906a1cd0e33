// Stands in for the host's allocation hooks: counts the blocks that are out, and can run dry.
#pragma once

#include <cstdlib>
#include <set>

#include "base/QelMemory.h"

class HostMemory {
public:
    HostMemory() {
        fBlocks.clear();
        fAllocationsLeft = -1;
        QelMemorySetHooks(Allocate, Free);
    }
    ~HostMemory() { QelMemorySetHooks(nullptr, nullptr); }

    size_t BlocksOut() const { return fBlocks.size(); }

    // The next `allocations` succeed, all later ones fail; -1 lifts the limit.
    void FailAfter(int allocations) { fAllocationsLeft = allocations; }

private:
    static void* Allocate(uint64_t byteCount) {
        if (fAllocationsLeft == 0) return nullptr;
        if (fAllocationsLeft > 0) --fAllocationsLeft;
        return *fBlocks.insert(malloc(byteCount)).first;
    }
    static void Free(void* block) {
        // A block that isn't out was freed twice or never came from here.
        if (!fBlocks.erase(block)) abort();
        free(block);
    }

    static inline std::set<void*> fBlocks;
    static inline int fAllocationsLeft;
};
