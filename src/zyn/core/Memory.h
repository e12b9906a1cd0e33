// Aligned memory from the client's allocator, which itself promises no alignment.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <new>

#include "zyn/core/IAllocator.h"

namespace ZYN {

// The C heap, for as long as the client has installed nothing else.
class Allocator final : public IAllocator {
public:
    void* allocate(uint64_t size) override;
    void deallocate(void* block) override;
};

// The allocator of the whole process; null until the first allocation or the first context.
// A block must go back to the allocator that it came from, so this changes only while no library
// object lives.
extern std::atomic<IAllocator*> gAllocator;

// A block whose address is a multiple of `alignment`, a power of two up to 128; null when there is
// no memory. The byte in front of the block tells how far it was moved.
void* AlignedAlloc(uint64_t size, uint8_t alignment = 16);

// `block` comes from AlignedAlloc() and is not null.
void AlignedFree(void* block);

// What is thrown where an object can't do without the memory.
constexpr int kOutOfMemory = -1;

// The base of classes whose objects live in the allocator's memory. `new` answers null when there
// is none. Objects are aligned to 16 bytes, or to more where the class says alignas(64).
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
