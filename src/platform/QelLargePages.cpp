#include "platform/QelLargePages.h"

#include <sys/mman.h>

#include <cstdint>

void QelPreferLargePages(void* block, size_t byteCount) {
    constexpr uintptr_t kPageSize = 4096; // the range must not begin or end inside a page
    const auto address = reinterpret_cast<uintptr_t>(block);
    const uintptr_t begin = (address + kPageSize - 1) & ~(kPageSize - 1);
    const uintptr_t end = (address + byteCount) & ~(kPageSize - 1);
    if (begin < end) madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
}
