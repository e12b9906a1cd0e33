#include "tests/grids/FailingMemory.h"

#include <cstdlib>
#include <new>

namespace {

bool gRefuse = false;

} // namespace

// Replaces the standard library's; nothing else in the test program asks in this way.
void* operator new[](std::size_t byteCount, const std::nothrow_t&) noexcept {
    if (gRefuse) return nullptr;
    try {
        return ::operator new[](byteCount);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

NoTreeMemory::NoTreeMemory() { gRefuse = true; }
NoTreeMemory::~NoTreeMemory() { gRefuse = false; }

NoElementMemory::NoElementMemory() {
    QelMemorySetHooks([](uint64_t) -> void* { return nullptr; }, std::free);
}
NoElementMemory::~NoElementMemory() { QelMemorySetHooks(nullptr, nullptr); }
