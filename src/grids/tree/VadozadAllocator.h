#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace GRZ {

// A raw memory block that grows by whole mebibytes and never shrinks. Growing keeps the contents
// and leaves new bytes uninitialised, so that untouched pages cost nothing.
class VadozadAllocator {
public:
    // The name is a label for debugging, truncated to 16 characters.
    explicit VadozadAllocator(const char* name = nullptr);
    VadozadAllocator(const VadozadAllocator&) = delete;
    VadozadAllocator& operator=(const VadozadAllocator&) = delete;

    const char* GetName() const { return fName; }
    void* GetData() const { return fData; }
    uint64_t GetCapacity() const { return fCapacity; }

    // These return false without memory; the block is unchanged then.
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
