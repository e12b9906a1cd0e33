// Typed records and arrays from the engine allocator, for everything that a scene record owns.
#pragma once

#include <cstring>
#include <type_traits>

#include "base/QelMemory.h"

// Uninitialised room for `count` elements. Throws qel_exception without memory ...
template <class T>
T* QelAllocateArray(int64_t count) {
    static_assert(std::is_trivially_copyable_v<T>);
    return static_cast<T*>(QelMemoryAllocTracked(size_t(count) * sizeof(T), true));
}

// ... or returns null.
template <class T>
T* QelTryAllocateArray(int64_t count) {
    static_assert(std::is_trivially_copyable_v<T>);
    return static_cast<T*>(QelMemoryAllocTracked(size_t(count) * sizeof(T), false));
}

// The same, zeroed.
template <class T>
T* QelAllocateZeroed(int64_t count = 1) {
    return static_cast<T*>(memset(QelAllocateArray<T>(count), 0, size_t(count) * sizeof(T)));
}
template <class T>
T* QelTryAllocateZeroed(int64_t count = 1) {
    T* block = QelTryAllocateArray<T>(count);
    if (block) memset(block, 0, size_t(count) * sizeof(T));
    return block;
}

// Releases an array or record if there is one, and clears the pointer.
template <class T>
void QelRelease(T** block) {
    if (*block) QelMemoryFree(*block);
    *block = nullptr;
}
