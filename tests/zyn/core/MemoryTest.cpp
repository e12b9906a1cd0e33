#include "zyn/core/memory/Memory.h"

#include <gtest/gtest.h>

#include <cstring>
#include <stdexcept>

#include "../CountingAllocator.h"

namespace {

TEST(Memory, BlocksAreAlignedAndFindTheirWayBack) {
    for (const size_t offset : {0, 1, 8, 15}) {
        CountingAllocator allocator(offset);
        for (const int alignment : {8, 16, 64, 128}) {
            void* block = ZYN::AlignedAlloc(100, static_cast<uint8_t>(alignment));
            EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % alignment, 0u);
            const auto [raw, size] = *allocator.mBlocks.begin();
            EXPECT_EQ(size, 100u + alignment);
            const auto moved = static_cast<char*>(block) - static_cast<char*>(raw);
            EXPECT_EQ(static_cast<uint8_t*>(block)[-1], moved - 1);
            std::memset(block, 0xFF, 100); // the address sanitizer checks the end
            ZYN::AlignedFree(block);
            EXPECT_TRUE(allocator.mBlocks.empty());
        }
    }
    CountingAllocator allocator;
    EXPECT_EQ(ZYN::AlignedAlloc(UINT64_MAX - 3), nullptr);
    allocator.mnRefuseAfter = 0;
    EXPECT_EQ(ZYN::AlignedAlloc(100), nullptr);
}

struct Small : ZYN::LibraryAllocated {
    explicit Small(bool fail = false) {
        if (fail) throw std::runtime_error("no");
    }
    virtual ~Small() = default;
    int mValue = 1;
};
struct alignas(64) Wide : Small {
    float mLanes[16] = {};
};

TEST(Memory, ObjectsLiveInTheAllocatorsMemory) {
    CountingAllocator allocator(8);
    const Small* small = new Small;
    const Small* wide = new Wide;
    const Small* array = new Wide[3];
    EXPECT_EQ(reinterpret_cast<uintptr_t>(wide) % 64, 0u);
    EXPECT_EQ(allocator.mBlocks.size(), 3u);
    delete small;
    delete wide;
    delete[] static_cast<const Wide*>(array);
    EXPECT_THROW(new Small(true), std::runtime_error);
    EXPECT_TRUE(allocator.mBlocks.empty());
    EXPECT_EQ(allocator.mnForeignBlocks, 0);

    allocator.mnRefuseAfter = 0;
    EXPECT_EQ(new Small, nullptr);
}

} // namespace
