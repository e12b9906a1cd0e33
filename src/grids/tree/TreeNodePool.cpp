#include "grids/tree/TreeNodePool.h"

#include <emmintrin.h>

#include <algorithm>

namespace GRZ {

namespace {

// Links set the pace for all arrays of a tree: their memory grows by whole mebibytes, at 8 bytes
// per id.
constexpr uint64_t kBytesPerId = 8;

// Small trees grow quickly, large ones waste little.
uint64_t NextCapacity(uint64_t capacity) {
    if (capacity == 0) return 1;
    if (capacity < 40'000) return capacity * 4;
    if (capacity < 400'000) return capacity * 2;
    if (capacity < 4'000'000) return capacity / 2 * 3;
    return capacity / 4 * 5;
}

} // namespace

template <uint32_t BlockSize>
bool TreeNodePool<BlockSize>::Grow(uint64_t nodes) {
    constexpr uint64_t kMaxIds = kBlockInUse / BlockSize * BlockSize;
    const uint32_t oldCapacity = GetNodeCapacity();
    if (nodes <= oldCapacity) return true;
    if (nodes > kMaxIds || !fLinkMemory.EnsureCapacity(nodes * kBytesPerId)) return false;

    const uint64_t ids = std::min(fLinkMemory.GetCapacity() / kBytesPerId, kMaxIds);
    if (!SetNodeCapacity(static_cast<uint32_t>(ids / BlockSize * BlockSize))) return false;
    AppendFreeRange(oldCapacity);
    return true;
}

template <uint32_t BlockSize>
TreeNodeId TreeNodePool<BlockSize>::AllocBlock() {
    Lock();
    if (fFreeHead == kNoNode) {
        Grow(NextCapacity(GetNodeCapacity()));
        ++fGrowCount;
    }
    const TreeNodeId block = fFreeHead;
    if (block != kNoNode) PopFreeBlock();
    Unlock();
    return block;
}

template <uint32_t BlockSize>
void TreeNodePool<BlockSize>::FreeBlock(TreeNodeId block) {
    Lock();
    if (IsBlockInUse(block)) PushFreeBlock(block);
    Unlock();
}

template <uint32_t BlockSize>
TreeNodeId TreeNodePool<BlockSize>::AllocRun(uint32_t count) {
    const uint64_t ids = (uint64_t(count) + BlockSize - 1) / BlockSize * BlockSize;
    if (fFreeCount < ids) {
        Grow(2 * ids);
        ++fGrowCount;
    }
    TreeNodeId first = FindFreeRun(count);
    if (first == kNoNode) {
        first = GetNodeCapacity();
        ++fGrowCount;
        if (!Grow(first + ids)) return kNoNode;
    }
    for (uint64_t offset = 0; offset < ids; offset += BlockSize)
        UnlinkFreeBlock(static_cast<TreeNodeId>(first + offset));
    return first;
}

template <uint32_t BlockSize>
TreeNodeId TreeNodePool<BlockSize>::FindFreeRun(uint32_t count) const {
    TreeNodeId first = 0;
    for (TreeNodeId block = 0; block < GetNodeCapacity(); block += BlockSize) {
        if (IsBlockInUse(block))
            first = block + BlockSize;
        else if (block + BlockSize - first >= count)
            return first;
    }
    return kNoNode;
}

template <uint32_t BlockSize>
void TreeNodePool<BlockSize>::InsertFreeRange(TreeNodeId first, uint32_t count) {
    TreeNodeId after = kNoNode;
    for (uint64_t offset = 0; offset < count; offset += BlockSize) {
        const TreeNodeId block = static_cast<TreeNodeId>(first + offset);
        InsertFreeBlockAfter(block, after);
        after = block;
    }
}

template <uint32_t BlockSize>
void TreeNodePool<BlockSize>::AppendFreeRange(TreeNodeId from) {
    for (TreeNodeId block = from; block < GetNodeCapacity(); block += BlockSize)
        InsertFreeBlockAfter(block, fFreeTail);
}

template <uint32_t BlockSize>
void TreeNodePool<BlockSize>::InsertFreeBlockAfter(TreeNodeId block, TreeNodeId after) {
    const TreeNodeId next = after == kNoNode ? fFreeHead : LinksOf(after).next;
    LinksOf(block) = {after, next};
    (after == kNoNode ? fFreeHead : LinksOf(after).next) = block;
    (next == kNoNode ? fFreeTail : LinksOf(next).previous) = block;
    fFreeCount += BlockSize;
}

template <uint32_t BlockSize>
void TreeNodePool<BlockSize>::UnlinkFreeBlock(TreeNodeId block) {
    const BlockLinks links = LinksOf(block);
    (links.previous == kNoNode ? fFreeHead : LinksOf(links.previous).next) = links.next;
    (links.next == kNoNode ? fFreeTail : LinksOf(links.next).previous) = links.previous;
    LinksOf(block).previous = kBlockInUse;
    fFreeCount -= BlockSize;
}

template <uint32_t BlockSize>
int32_t TreeNodePool<BlockSize>::AllocRecord() {
    if (fFreeRecords.empty()) {
        fRecords.emplace_back();
        return static_cast<int32_t>(fRecords.size()) - 1;
    }
    const int32_t index = fFreeRecords.back();
    fFreeRecords.pop_back();
    return index;
}

template <uint32_t BlockSize>
void TreeNodePool<BlockSize>::FreeRecord(int32_t index) {
    fFreeRecords.push_back(index);
}

template <uint32_t BlockSize>
void TreeNodePool<BlockSize>::ClearRecords() {
    fRecords.clear();
    fFreeRecords.clear();
}

template <uint32_t BlockSize>
void TreeNodePool<BlockSize>::Lock() {
    while (fLock.exchange(1) == 1)
        _mm_pause();
}

template class TreeNodePool<4>;
template class TreeNodePool<8>;

} // namespace GRZ
