// Aligned memory from the client's allocator, which doesn't guarantee an alignment.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <new>

#include "zyn/core/memory/IAllocator.h"

namespace ZYN {

// The C heap, used until the client installs an allocator.
class Allocator final : public IAllocator {
public:
    void* allocate(uint64_t size) override;
    void deallocate(void* block) override;
};

// The allocator of the whole process; null until the first allocation or context. Blocks must
// return to their own allocator, so it may only change while no library object exists.
extern std::atomic<IAllocator*> gAllocator;

// A block aligned to `alignment`, a power of two up to 128; null without memory. The byte before
// the block stores its offset in the allocation.
void* AlignedAlloc(uint64_t size, uint8_t alignment = 16);

// `block` comes from AlignedAlloc() and is not null.
void AlignedFree(void* block);

// Base of classes whose objects are in the allocator's memory. `new` returns null without memory.
// Objects are aligned to 16 bytes, or more if the class says alignas(64).
class LibraryAllocated {
public:
    static void* operator new(size_t size) noexcept { return AlignedAlloc(size); }
    static void* operator new[](size_t size) noexcept { return AlignedAlloc(size); }
    static void* operator new(size_t size, std::align_val_t alignment) noexcept {
        return AlignedAlloc(size, static_cast<uint8_t>(alignment));
    }
    static void* operator new[](size_t size, std::align_val_t alignment) noexcept {
        return AlignedAlloc(size, static_cast<uint8_t>(alignment));
    }
    static void operator delete(void* object) { AlignedFree(object); }
    static void operator delete[](void* objects) { AlignedFree(objects); }
    static void operator delete(void* object, std::align_val_t) { AlignedFree(object); }
    static void operator delete[](void* objects, std::align_val_t) { AlignedFree(objects); }
};

} // namespace ZYN
