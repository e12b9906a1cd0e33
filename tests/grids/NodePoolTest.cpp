/*
 * Exercises the pool that hands out node ids in blocks of eight, and the arrays that hold a value
 * for each id. The pool chains its free blocks in a list, and growing it also grows the arrays
 * registered with it. While a NoTreeMemory object lives, growth fails, and the tests then check
 * that ids, counts and values are as before. The last tests cover the root grid records, whose
 * indices are reused, and a plain list of ids.
 */
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "grids/tree/TreeDataPool.h"
#include "grids/tree/TreeIdList.h"
#include "grids/tree/TreeNodePool.h"
#include "tests/grids/FailingMemory.h"

namespace {

using namespace GRZ;
using Pool = TreeNodePool<8>;
using Values = TreeDataPool<uint32_t, 8>;

TEST(NodePool, HandsOutTheBlockThatCameBackLast) {
    Pool pool;
    const TreeNodeId first = pool.AllocBlock(), second = pool.AllocBlock();
    EXPECT_EQ(first % 8, 0u);
    EXPECT_NE(first, second);
    // Any id stands for its block: first + 7 is the last of the eight.
    EXPECT_TRUE(pool.IsBlockInUse(first + 7));

    // Free space is counted in ids, so one block more is 8 more.
    const uint32_t free = pool.GetFreeCount();
    pool.FreeBlock(first);
    pool.FreeBlock(first); // a second time changes nothing
    EXPECT_EQ(pool.GetFreeCount(), free + 8);
    EXPECT_FALSE(pool.IsBlockInUse(first));
    EXPECT_EQ(pool.AllocBlock(), first);
    EXPECT_NE(pool.AllocBlock(), first);
}

TEST(NodePool, RunsTakeTheLowestGapInWholeBlocks) {
    Pool pool;
    const TreeNodeId run = pool.AllocRun(10);
    const uint32_t free = pool.GetFreeCount();
    // Ten ids take two whole blocks, so the next run begins 16 further on.
    EXPECT_EQ(pool.AllocRun(8), run + 16);

    pool.InsertFreeRange(run, 10);
    // The run of 8 took one block since `free` was read, and returning 10 ids gives back two: -8 +
    // 16 = 8.
    EXPECT_EQ(pool.GetFreeCount(), free + 8);
    // 17 ids need three blocks. The gap at `run` has two, so the search goes on behind the run of
    // 8, at run + 24. The 9 ids after that need just two and fill the gap.
    EXPECT_EQ(pool.AllocRun(17), run + 24) << "the gap of two blocks is too small";
    EXPECT_EQ(pool.AllocRun(9), run);

    // More than the whole pool holds, so no gap can be large enough and the pool must grow.
    const uint32_t large = pool.GetNodeCapacity() + 1;
    const TreeNodeId behind = pool.AllocRun(large);
    EXPECT_GE(pool.GetNodeCapacity(), behind + large);
    EXPECT_TRUE(pool.IsBlockInUse(behind + large - 1));
}

TEST(NodePool, ItsFreeListCanBeEditedInPlace) {
    Pool pool;
    ASSERT_TRUE(pool.Grow(1));
    EXPECT_EQ(pool.GetGrowCount(), 0u) << "nobody had to wait for it";
    const TreeNodeId last = pool.GetNodeCapacity() - 8;
    const uint32_t free = pool.GetFreeCount();
    // After growth the list runs in rising order, from block 0 to the last block. The links
    // checked below depend on that.
    ASSERT_EQ(pool.GetFreeHead(), 0u);
    pool.PopFreeBlock();
    EXPECT_TRUE(pool.IsBlockInUse(0));
    pool.UnlinkFreeBlock(last);
    EXPECT_EQ(pool.NextLink(last - 8), kNoNode) << "the new end of the list";
    EXPECT_EQ(pool.GetFreeCount(), free - 16);

    // Puts block 0 behind block 8, so the list now runs 8, 0, 16 and on.
    pool.InsertFreeBlockAfter(0, 8);
    EXPECT_EQ(pool.NextLink(15), 0u) << "any id of the block will do";
    EXPECT_EQ(pool.PrevLink(16), 0u);
    pool.AppendFreeRange(last);
    EXPECT_EQ(pool.PrevLink(last), last - 8);
    // Takes block 8 off the head and puts it back, after which all blocks are free again.
    pool.PopFreeBlock();
    pool.PushFreeBlock(8);
    EXPECT_EQ(pool.GetFreeHead(), 8u);
    EXPECT_EQ(pool.GetFreeCount(), free);
    // Growth that an allocation has to wait for is counted, unlike the call to Grow above. It
    // happens once the list is empty.
    while (pool.GetGrowCount() == 0)
        pool.AllocBlock();
    EXPECT_GT(pool.GetNodeCapacity(), last + 8);
}

TEST(NodePool, EveryArrayFollowsItsGrowth) {
    Pool pool;
    std::vector<std::unique_ptr<Values>> arrays;
    for (int i = 0; i < 40; ++i)
        arrays.push_back(std::make_unique<Values>(&pool));
    EXPECT_FALSE(pool.AddPool(arrays[0].get())) << "it is registered already";

    ASSERT_TRUE(pool.Grow(1));
    const uint32_t first = pool.GetNodeCapacity();
    EXPECT_GE(first, 131'072u); // a mebibyte at eight bytes for each id
    EXPECT_LE(first, 131'136u);
    for (auto& array : arrays)
        (*array)[first - 1] = 7;

    arrays.erase(arrays.begin() + 3); // leaves the pool by itself
    ASSERT_TRUE(pool.Grow(first + 1));
    Values late(&pool, "a name of twenty let");
    // Names are cut to 16 characters.
    EXPECT_EQ(late.GetName(), std::string("a name of twenty"));
    late[pool.GetNodeCapacity() - 1] = 1;
    for (auto& array : arrays) {
        EXPECT_EQ((*array)[first - 1], 7u);
        (*array)[pool.GetNodeCapacity() - 1] = 1;
    }
}

TEST(NodePool, AnArrayMayOutliveIt) {
    auto pool = std::make_unique<Pool>();
    Values values(pool.get());
    pool.reset();
    // The array must have let go of the first pool to be accepted by another. The temporary pool
    // is gone at the end of this line, so the array outlives that one too.
    EXPECT_TRUE(Pool().AddPool(&values));
}

TEST(NodePool, WithoutMemoryNothingChanges) {
    Pool pool;
    Values values(&pool);
    {
        const NoTreeMemory noMemory;
        EXPECT_EQ(pool.AllocBlock(), kNoNode);
        EXPECT_EQ(pool.AllocRun(8), kNoNode);
    }
    const TreeNodeId block = pool.AllocBlock();
    values[block] = 5;
    const uint32_t capacity = pool.GetNodeCapacity(), free = pool.GetFreeCount();
    {
        const NoTreeMemory noMemory;
        EXPECT_FALSE(pool.Grow(2 * capacity));
        // One block is in use, so a run as long as the capacity can't fit without growing.
        EXPECT_EQ(pool.AllocRun(capacity), kNoNode);
    }
    EXPECT_EQ(pool.GetNodeCapacity(), capacity);
    EXPECT_EQ(pool.GetFreeCount(), free);
    EXPECT_EQ(values[block], 5u);
    EXPECT_TRUE(pool.Grow(2 * capacity));
    EXPECT_EQ(values[block], 5u);
}

TEST(NodePool, KeepsTheLayoutOfEachRootGrid) {
    Pool pool;
    const int32_t a = pool.AllocRecord(), b = pool.AllocRecord();
    RootGridRecord record = {};
    record.maxLevel = 3;
    pool.SetRecord(b, record);
    pool.FreeRecord(a);
    // A freed index is handed out again before a new one, and b keeps its record meanwhile.
    EXPECT_EQ(pool.AllocRecord(), a);
    EXPECT_NE(pool.AllocRecord(), b);
    EXPECT_EQ(pool.GetRecord(b).maxLevel, 3u);
}

TEST(TreeIdList, GrowsAndSurvivesALackOfMemory) {
    TreeIdList list;
    const uint32_t count = 300'000;
    for (uint32_t i = 0; i < count; ++i)
        ASSERT_TRUE(list.Append(i));
    const NoTreeMemory noMemory;
    // Uses up the room already allocated, then fails once the list would have to grow. What was
    // appended before must still be there.
    while (list.Append(0)) {
    }
    EXPECT_GE(list.GetCount(), count);
    EXPECT_EQ(list.begin()[count - 1], count - 1);
}

} // namespace
