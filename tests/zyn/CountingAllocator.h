#pragma once

#include <cstdlib>
#include <map>
#include <mutex>

#include "zyn/core/memory/Memory.h"

// Installs itself for its lifetime and counts the blocks that are out. `offset` moves each block
// away from a multiple of 16; after `mnRefuseAfter` more blocks there is no memory.
class CountingAllocator final : public ZYN::IAllocator {
public:
    explicit CountingAllocator(size_t offset = 0)
        : mOffset(offset), mpPrevious(ZYN::gAllocator.exchange(this)) {}
    ~CountingAllocator() { ZYN::gAllocator = mpPrevious; }

    void* allocate(uint64_t size) override {
        const std::lock_guard lock(mMutex);
        if (mnRefuseAfter-- == 0) return nullptr;
        auto* memory = static_cast<char*>(std::malloc(size + mOffset));
        mBlocks[memory + mOffset] = size;
        return memory + mOffset;
    }
    void deallocate(void* block) override {
        const std::lock_guard lock(mMutex);
        if (mBlocks.erase(block))
            std::free(static_cast<char*>(block) - mOffset);
        else
            ++mnForeignBlocks;
    }

    std::map<void*, uint64_t> mBlocks;
    int mnForeignBlocks = 0;
    int64_t mnRefuseAfter = -1;

private:
    std::mutex mMutex; // render threads need memory too
    const size_t mOffset;
    ZYN::IAllocator* const mpPrevious;
};
