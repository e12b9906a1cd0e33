#pragma once

#include <atomic>
#include <vector>

#include "grids/tree/DataPoolManager.h"
#include "grids/tree/RootGridRecord.h"
#include "grids/tree/TreeTypes.h"
#include "grids/tree/VadozadAllocator.h"

namespace GRZ {

// Hands out the ids of a tree: single blocks for the children of a node, runs of blocks for root
// cells. Free blocks form a doubly linked list.
//
// AllocBlock and FreeBlock may be called from several threads; nothing else may run beside them.
template <uint32_t BlockSize>
class TreeNodePool : public DataPoolManager {
public:
    // Makes room for at least that many ids. False without memory; what is there stays valid.
    bool Grow(uint64_t nodes);

    // The first id of a free block, or kNoNode without memory.
    TreeNodeId AllocBlock();
    // Takes a block back and hands it out next. Ignores a block that is free already.
    void FreeBlock(TreeNodeId block);

    // The first of `count` consecutive ids, rounded up to whole blocks, or kNoNode without memory.
    // The lowest run that is free: this looks at every block, and is meant for root cells.
    TreeNodeId AllocRun(uint32_t count);
    // Takes a run back; its first block is handed out next.
    void InsertFreeRange(TreeNodeId first, uint32_t count);

    // Any id of the block will do.
    bool IsBlockInUse(TreeNodeId id) const { return Links()[id / BlockSize].previous == kInUse; }
    uint32_t GetFreeCount() const { return fFreeCount; } // in ids

    // The layout of each grid of root cells that lives in this pool.
    int32_t AllocRecord();
    void FreeRecord(int32_t index);
    const RootGridRecord& GetRecord(int32_t index) const { return fRecords[index]; }
    void SetRecord(int32_t index, const RootGridRecord& record) { fRecords[index] = record; }

private:
    // Neighbours on the free list, by the first ids of their blocks.
    struct BlockLinks {
        TreeNodeId previous;
        TreeNodeId next;
    };
    static constexpr TreeNodeId kInUse = 0xFFFFFFFE; // instead of a previous block

    BlockLinks* Links() const { return static_cast<BlockLinks*>(fLinkMemory.GetData()); }
    BlockLinks& LinksOf(TreeNodeId block) { return Links()[block / BlockSize]; }

    // `after` is kNoNode for the front of the list.
    void InsertFreeBlockAfter(TreeNodeId block, TreeNodeId after);
    void UnlinkFreeBlock(TreeNodeId block);
    TreeNodeId FindFreeRun(uint32_t count) const;

    void Lock();
    void Unlock() { fLock.store(0); }

    VadozadAllocator fLinkMemory;
    uint32_t fFreeCount = 0;
    TreeNodeId fFreeHead = kNoNode;
    TreeNodeId fFreeTail = kNoNode;
    std::atomic<uint32_t> fLock = 0;
    std::vector<RootGridRecord> fRecords;
    std::vector<int32_t> fFreeRecords;
};

extern template class TreeNodePool<4>;
extern template class TreeNodePool<8>;

} // namespace GRZ
