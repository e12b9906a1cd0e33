#pragma once

#include <atomic>
#include <vector>

#include "grids/tree/DataPoolManager.h"
#include "grids/tree/RootGridRecord.h"
#include "grids/tree/TreeTypes.h"
#include "grids/tree/VadozadAllocator.h"

namespace GRZ {

// Allocates the ids of a tree: single blocks for the children of a node, runs of blocks for root
// cells. Free blocks form a doubly linked list.
//
// AllocBlock and FreeBlock are thread-safe among each other, but not with anything else.
template <uint32_t BlockSize>
class TreeNodePool : public DataPoolManager {
public:
    const char* GetName() const { return fLinkMemory.GetName(); }

    // Makes room for at least that many ids. False without memory; nothing changes then.
    bool Grow(uint64_t nodes);

    // The first id of a free block, or kNoNode without memory.
    TreeNodeId AllocBlock();
    // Returns a block, which is reused next. Ignores blocks that are already free.
    void FreeBlock(TreeNodeId block);

    // The first of `count` consecutive ids, rounded up to whole blocks, or kNoNode without memory.
    // Takes the lowest free run, which means looking at every block: meant for root cells.
    TreeNodeId AllocRun(uint32_t count);
    // Returns a run, whose first block is reused next.
    void InsertFreeRange(TreeNodeId first, uint32_t count);

    // Any id of the block will do.
    bool IsBlockInUse(TreeNodeId id) const {
        return Links()[id / BlockSize].previous == kBlockInUse;
    }
    uint32_t GetFreeCount() const { return fFreeCount; } // in ids
    uint32_t GetGrowCount() const { return fGrowCount; } // how often an allocation had to grow it

    // The free list itself, for callers that hold the lock or have the tree to themselves. Blocks
    // are identified by their first ids; an `after` of kNoNode means the front of the list.
    void Lock();
    void Unlock() { fLock.store(0); }
    TreeNodeId GetFreeHead() const { return fFreeHead; }
    void PopFreeBlock() { UnlinkFreeBlock(fFreeHead); } // the list must not be empty
    void PushFreeBlock(TreeNodeId block) { InsertFreeBlockAfter(block, kNoNode); }
    void InsertFreeBlockAfter(TreeNodeId block, TreeNodeId after);
    void UnlinkFreeBlock(TreeNodeId block);
    void AppendFreeRange(TreeNodeId from); // every block from there on, at the end of the list

    // The free blocks before and after the id's own; kBlockInUse before one that isn't free.
    TreeNodeId& PrevLink(TreeNodeId id) { return LinksOf(id).previous; }
    TreeNodeId& NextLink(TreeNodeId id) { return LinksOf(id).next; }

    // The layouts of the root cell grids in this pool.
    int32_t AllocRecord();
    void FreeRecord(int32_t index);
    const RootGridRecord& GetRecord(int32_t index) const { return fRecords[index]; }
    void SetRecord(int32_t index, const RootGridRecord& record) { fRecords[index] = record; }
    const RootGridRecord* GetRecords() const { return fRecords.data(); }
    void ClearRecords(); // no index is valid any more

private:
    // Neighbours on the free list, by the first ids of their blocks.
    struct BlockLinks {
        TreeNodeId previous;
        TreeNodeId next;
    };

    BlockLinks* Links() const { return static_cast<BlockLinks*>(fLinkMemory.GetData()); }
    BlockLinks& LinksOf(TreeNodeId block) { return Links()[block / BlockSize]; }

    TreeNodeId FindFreeRun(uint32_t count) const;

    VadozadAllocator fLinkMemory;
    uint32_t fFreeCount = 0;
    uint32_t fGrowCount = 0;
    TreeNodeId fFreeHead = kNoNode;
    TreeNodeId fFreeTail = kNoNode;
    std::atomic<uint32_t> fLock = 0;
    std::vector<RootGridRecord> fRecords;
    std::vector<int32_t> fFreeRecords;
};

extern template class TreeNodePool<4>;
extern template class TreeNodePool<8>;

} // namespace GRZ
