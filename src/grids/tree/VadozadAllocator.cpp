#include "grids/tree/VadozadAllocator.h"

#include <cstring>
#include <new>

namespace GRZ {

namespace {

constexpr uint64_t kMebibyte = 1 << 20;
constexpr uint64_t kSlack = 512; // leaves room to align the data
constexpr uintptr_t kCacheLine = 64;

std::byte* AlignToCacheLine(std::byte* block) {
    const uintptr_t address = reinterpret_cast<uintptr_t>(block);
    return block + ((0 - address) & (kCacheLine - 1));
}

} // namespace

VadozadAllocator::VadozadAllocator(const char* name) {
    if (name) std::strncpy(fName, name, sizeof(fName) - 1);
}

bool VadozadAllocator::EnsureCapacity(uint64_t byteCount) {
    return byteCount <= fCapacity || Reserve((byteCount + kMebibyte - 1) / kMebibyte * kMebibyte);
}

bool VadozadAllocator::Reserve(uint64_t byteCount) {
    if (byteCount <= fCapacity) return true;
    const uint64_t blockSize = byteCount + kSlack;
    std::unique_ptr<std::byte[]> block(new (std::nothrow) std::byte[blockSize]);
    if (!block) return false;

    std::byte* data = AlignToCacheLine(block.get());
    if (fCapacity > 0) std::memcpy(data, fData, fCapacity);
    fBlock = std::move(block);
    fData = data;
    fCapacity = blockSize - static_cast<uint64_t>(data - fBlock.get());
    return true;
}

void VadozadAllocator::Release() {
    fBlock.reset();
    fData = nullptr;
    fCapacity = 0;
}

} // namespace GRZ
