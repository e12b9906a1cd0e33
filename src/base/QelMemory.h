#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <source_location>

// The values are in records/engine/QelErrorCode.h, which the ray tracer doesn't see.
enum QelErrorCode : int32_t;

// Memory that crosses the border to the host: scene records, their arrays and names. It comes from
// the host's hooks if they are set, otherwise from the C heap. What never leaves the engine uses
// standard containers.

// The hooks' types, as records/QelHostFunctions.h has them.
using QelAllocateFunction = void* (*)(uint64_t byteCount);
using QelFreeFunction = void (*)(void* block);

// Thrown when the engine can't go on.
class qel_exception {
public:
    explicit qel_exception(QelErrorCode error) : code(error) {}
    qel_exception(const qel_exception&) = default;
    virtual ~qel_exception() = default;

    const QelErrorCode code;
};

// Applies to all later allocations and releases. A block must return to the heap it came from, so
// the hooks only work as a pair: if either is null, both sides use the C heap.
void QelMemorySetHooks(QelAllocateFunction allocate, QelFreeFunction free);

// Uninitialised memory. On failure returns null or throws qel_exception with QEL_ERROR_MEMORY, as
// the caller chooses. An exception from the host's hook counts as a failure.
void* QelMemoryAllocTracked(size_t byteCount, bool throwOnFailure,
                            std::source_location where = std::source_location::current());

// The same without the caller's place in the log.
void* QelMemoryAlloc(size_t byteCount, bool throwOnFailure);

void QelMemoryFree(void* block);

// Moves the first `bytesToKeep` bytes to a new block of `newSize` bytes and frees the old one. If
// the result is null or there is nothing to keep, the old block stays with the caller.
void* QelMemoryRealloc(void* oldBlock, size_t newSize, size_t bytesToKeep);

// Owns a block of this memory while a function may still fail.
struct QelMemoryDeleter {
    void operator()(void* block) const { QelMemoryFree(block); }
};
template <typename T>
using QelMemoryPtr = std::unique_ptr<T, QelMemoryDeleter>;

// Logs the caller's place and throws qel_exception with QEL_ERROR_MEMORY.
[[noreturn]] void QelThrowMemoryError(std::source_location where = std::source_location::current());

// For what the engine can't do for another reason, which the log is told as one plain sentence. The
// host knows one code for both.
[[noreturn]] void QelRefuse(const char* reason,
                            std::source_location where = std::source_location::current());

// QelThrowMemoryError() for a step that reports through `error`.
void QelSetMemoryError(QelErrorCode* error,
                       std::source_location where = std::source_location::current());

// The low 32 bits of a size. Asserts if the size doesn't fit.
int32_t QelSafeCastToInt32(uint64_t size);
uint32_t QelSafeCastToUInt32(uint64_t size); // for clients
