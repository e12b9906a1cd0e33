#include "FailingHeap.h"

#include <cstdlib>
#include <new>

namespace {

thread_local int gAllocationsLeft = -1; // without a limit

} // namespace

// These replace the standard library's in this test program.
void* operator new(std::size_t byteCount, const std::nothrow_t&) noexcept {
    if (gAllocationsLeft == 0) return nullptr;
    if (gAllocationsLeft > 0) --gAllocationsLeft;
    return std::malloc(byteCount ? byteCount : 1);
}
void* operator new(std::size_t byteCount) {
    if (void* block = operator new(byteCount, std::nothrow)) return block;
    throw std::bad_alloc();
}
void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, std::size_t) noexcept { std::free(block); }

FailingHeap::FailingHeap(int allocations) { gAllocationsLeft = allocations; }
FailingHeap::~FailingHeap() { gAllocationsLeft = -1; }
