#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "zyn/core/memory/GrowableArray.h"

namespace ZYN {

// Allocates runs of elements that are all freed together, such as the nodes and leaves of a tree.
// Runs are cut from large chunks, which is cheap.
// Elements are neither constructed nor destroyed.
template <class T>
class ChunkAllocator {
    static_assert(std::is_trivially_destructible_v<T>);

public:
    explicit ChunkAllocator(uint64_t chunkSize) : mnChunkSize(chunkSize) {}
    ~ChunkAllocator() { clear(); }
    ChunkAllocator(const ChunkAllocator&) = delete;
    ChunkAllocator& operator=(const ChunkAllocator&) = delete;

    // `count` consecutive elements, which stay in place until clear(). Null without memory.
    T* allocate(uint64_t count) {
        if (count > static_cast<uint64_t>(mpEnd - mpCursor) || !mpCursor) {
            // A large run gets a chunk of exactly its size.
            if (!addChunk(count > mnChunkSize / 2 ? count : mnChunkSize)) return nullptr;
        }
        T* run = mpCursor;
        mpCursor += count;
        mnAllocated += count;
        return run;
    }

    // Every run becomes invalid.
    void clear() {
        for (T* chunk : mChunks)
            AlignedFree(chunk);
        mChunks.clear();
        mpCursor = mpEnd = nullptr;
        mnAllocated = mnReserved = 0;
    }

    // In elements, for new chunks.
    void setChunkSize(uint64_t chunkSize) { mnChunkSize = chunkSize; }

    uint64_t getAllocated() const { return mnAllocated; } // elements handed out
    uint64_t getReserved() const { return mnReserved; }   // elements that the chunks hold

private:
    static constexpr uint8_t kAlignment = std::max<size_t>(8, alignof(T));

    bool addChunk(uint64_t capacity) {
        mpCursor = mpEnd = nullptr;
        if (capacity > UINT64_MAX / 2 / sizeof(T)) return false;
        T* chunk = static_cast<T*>(AlignedAlloc(capacity * sizeof(T), kAlignment));
        if (!chunk) return false;
        if (!mChunks.push(chunk)) {
            AlignedFree(chunk);
            return false;
        }
        mpCursor = chunk;
        mpEnd = chunk + capacity;
        mnReserved += capacity;
        return true;
    }

    uint64_t mnChunkSize;
    uint64_t mnAllocated = 0;
    uint64_t mnReserved = 0;
    GrowableArray<T*> mChunks;
    T* mpCursor = nullptr; // the free part of the newest chunk
    T* mpEnd = nullptr;
};

} // namespace ZYN
