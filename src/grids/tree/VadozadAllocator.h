#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace GRZ {

// A block of raw memory that grows in whole mebibytes and never shrinks. Growing keeps the contents
// and leaves the new bytes uninitialised, so that untouched pages cost nothing.
class VadozadAllocator {
public:
    // The name is a label for debugging; its first 16 characters are kept.
    explicit VadozadAllocator(const char* name = nullptr);
    VadozadAllocator(const VadozadAllocator&) = delete;
    VadozadAllocator& operator=(const VadozadAllocator&) = delete;

    const char* GetName() const { return fName; }
    void* GetData() const { return fData; }
    uint64_t GetCapacity() const { return fCapacity; }

    // Both answer false without memory; the block is then as it was.
    bool EnsureCapacity(uint64_t byteCount);
    bool Reserve(uint64_t byteCount); // without rounding up to whole mebibytes

    void Release();

private:
    std::unique_ptr<std::byte[]> fBlock;
    std::byte* fData = nullptr; // the first cache line boundary in the block
    uint64_t fCapacity = 0;
    char fName[17] = {};
};

} // namespace GRZ
