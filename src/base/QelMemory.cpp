#include "base/QelMemory.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "records/engine/QelErrorCode.h"

namespace {

constinit QelAllocateFunction gAllocate = nullptr;
constinit QelFreeFunction gFree = nullptr;

void LogMemoryError(const std::source_location& where) {
    QelLogPrint("QEL_ERROR_MEMORY set at %s:%d\n", QelFindFileName(where.file_name()),
                static_cast<int>(where.line()));
}

} // namespace

void QelMemorySetHooks(QelAllocateFunction allocate, QelFreeFunction free) {
    const bool both = allocate && free;
    gAllocate = both ? allocate : nullptr;
    gFree = both ? free : nullptr;
}

void* QelMemoryAlloc(size_t byteCount, bool throwOnFailure) {
    void* block = nullptr;
    try {
        block = gAllocate ? gAllocate(byteCount) : std::malloc(byteCount);
    } catch (...) {
        // Callers check for a null block; they don't know the host's exceptions.
    }
    if (!block && throwOnFailure) throw qel_exception(QEL_ERROR_MEMORY);
    return block;
}

void* QelMemoryAllocTracked(size_t byteCount, bool throwOnFailure, std::source_location where) {
    void* block = QelMemoryAlloc(byteCount, false);
    if (block) return block;
    QelMemoryTracePrint("No memory at %s:%d\n", QelFindFileName(where.file_name()),
                        static_cast<int>(where.line()));
    if (throwOnFailure) throw qel_exception(QEL_ERROR_MEMORY);
    return nullptr;
}

void QelMemoryFree(void* block) {
    if (gFree)
        gFree(block);
    else
        std::free(block);
}

void* QelMemoryRealloc(void* oldBlock, size_t newSize, size_t bytesToKeep) {
    void* newBlock = QelMemoryAllocTracked(newSize, false);
    if (bytesToKeep == 0 || !oldBlock || !newBlock) return newBlock;
    std::memcpy(newBlock, oldBlock, std::min(bytesToKeep, newSize));
    QelMemoryFree(oldBlock);
    return newBlock;
}

void QelThrowMemoryError(std::source_location where) {
    LogMemoryError(where);
    throw qel_exception(QEL_ERROR_MEMORY);
}

void QelRefuse(const char* reason, std::source_location where) {
    QelLogPrint("%s\n", reason);
    QelThrowMemoryError(where);
}

void QelSetMemoryError(QelErrorCode* error, std::source_location where) {
    *error = QEL_ERROR_MEMORY;
    LogMemoryError(where);
}

int32_t QelSafeCastToInt32(uint64_t x) {
    QEL_ASSERT(x < 0x80000000);
    return static_cast<int32_t>(x);
}

uint32_t QelSafeCastToUInt32(uint64_t x) {
    QEL_ASSERT(x < 0xffffffff);
    return static_cast<uint32_t>(x);
}
