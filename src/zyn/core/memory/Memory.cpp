#include "zyn/core/memory/Memory.h"

#include <cstdlib>

#include "platform/QelLargePages.h"

namespace ZYN {

constinit std::atomic<IAllocator*> gAllocator = nullptr;

static constinit Allocator gDefaultAllocator;

// The typical minimum size of texel blocks and tables, in bytes.
constexpr uint64_t kLargeBlock = 4 << 20;

void* Allocator::allocate(uint64_t size) { return std::malloc(size); }

void Allocator::deallocate(void* block) { std::free(block); }

static IAllocator& CurrentAllocator() {
    IAllocator* current = gAllocator.load(std::memory_order_acquire);
    if (current) return *current;
    // If another thread was faster, its allocator is used.
    return gAllocator.compare_exchange_strong(current, &gDefaultAllocator) ? gDefaultAllocator
                                                                           : *current;
}

void* AlignedAlloc(uint64_t size, uint8_t alignment) {
    if (size > UINT64_MAX - alignment) return nullptr;
    auto* raw = static_cast<uint8_t*>(CurrentAllocator().allocate(size + alignment));
    if (!raw) return nullptr;
    if (size >= kLargeBlock) QelPreferLargePages(raw, size);
    const auto pad = alignment - 1 - reinterpret_cast<uintptr_t>(raw) % alignment;
    raw[pad] = static_cast<uint8_t>(pad);
    return raw + pad + 1;
}

void AlignedFree(void* block) {
    auto* aligned = static_cast<uint8_t*>(block);
    CurrentAllocator().deallocate(aligned - aligned[-1] - 1);
}

} // namespace ZYN
