#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <source_location>

// The values stand in records/engine/QelErrorCode.h, which the ray tracer does not see.
enum QelErrorCode : int32_t;

// Memory that the host may free, or that the engine frees for the host: scene records, their
// arrays and names. It comes from the host's hooks when the host has set them, else from the C
// heap. What never leaves the engine uses the standard containers instead.

// The hooks' types, as records/QelHostFunctions.h has them.
using QelAllocateFunction = void* (*)(uint64_t byteCount);
using QelFreeFunction = void (*)(void* block);

// What the engine throws when it cannot go on.
class qel_exception {
public:
    explicit qel_exception(QelErrorCode error) : code(error) {}
    qel_exception(const qel_exception&) = default;
    virtual ~qel_exception() = default;

    const QelErrorCode code;
};

// Takes effect for every later allocation and release. A block must go back to the heap that it
// came from, so the hooks count as a pair: with one of them NULL both sides use the C heap.
void QelMemorySetHooks(QelAllocateFunction allocate, QelFreeFunction free);

// Uninitialised memory. A failure returns NULL or throws qel_exception with QEL_ERROR_MEMORY, as
// the caller chooses. An exception inside the host's hook counts as a failure and stays there.
void* QelMemoryAllocTracked(size_t byteCount, bool throwOnFailure,
                            std::source_location where = std::source_location::current());

// The same without a word about where the memory was asked for.
void* QelMemoryAlloc(size_t byteCount, bool throwOnFailure);

void QelMemoryFree(void* block);

// Moves the first `bytesToKeep` bytes into a new block of `newSize` bytes and frees the old one.
// The old block stays with the caller when the result is NULL or when nothing is to be kept.
void* QelMemoryRealloc(void* oldBlock, size_t newSize, size_t bytesToKeep);

// Holds a block of this memory for as long as a function may still fail.
struct QelMemoryDeleter {
    void operator()(void* block) const { QelMemoryFree(block); }
};
template <typename T>
using QelMemoryPtr = std::unique_ptr<T, QelMemoryDeleter>;

// Logs the caller's place and throws qel_exception with QEL_ERROR_MEMORY.
[[noreturn]] void QelThrowMemoryError(std::source_location where = std::source_location::current());

// The same for a step that reports through `error`.
void QelSetMemoryError(QelErrorCode* error,
                       std::source_location where = std::source_location::current());

// The low 32 bits of a size. Asserts when that is not the whole of it.
int32_t QelSafeCastToInt32(uint64_t size);
uint32_t QelSafeCastToUInt32(uint64_t size);
