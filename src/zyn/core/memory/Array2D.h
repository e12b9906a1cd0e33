#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "zyn/core/Trace.h"
#include "zyn/core/memory/Memory.h"

namespace ZYN {

// Pixels row by row, in the library allocator's memory or the caller's. Its own pixels are
// uninitialised. Empty without memory. For clients; nothing in the library uses it.
template <class T>
class Array2D {
    static_assert(std::is_trivially_copyable_v<T> && std::is_trivially_destructible_v<T>);

public:
    Array2D(uint32_t width, uint32_t height, T* pPixels = nullptr,
            uint8_t nAlignment = kDefaultAlignment) {
        setDimensions(width, height, pPixels, nAlignment);
    }
    ~Array2D() { clear(); }
    Array2D(const Array2D&) = delete;
    Array2D& operator=(const Array2D&) = delete;

    uint32_t getWidth() const { return mnWidth; }
    uint32_t getHeight() const { return mnHeight; }
    T* getPixels() const { return mpPixels; }
    T& at(uint32_t x, uint32_t y) const { return mpPixels[size_t(y) * mnWidth + x]; }

    // Uses the caller's pixels if given, without taking ownership. False without memory.
    bool setDimensions(uint32_t width, uint32_t height, T* pPixels = nullptr,
                       uint8_t nAlignment = kDefaultAlignment) {
        clear();
        mbOwned = !pPixels;
        if (pPixels) {
            if (reinterpret_cast<uintptr_t>(pPixels) % nAlignment != 0)
                ReportFailedAssertion(__FILE_NAME__, __LINE__,
                                      "[ (*((int*)&pPixels) % nAlignment)==0 ]");
        } else {
            uint64_t bytes;
            if (__builtin_mul_overflow(uint64_t(width) * height, sizeof(T), &bytes)) return false;
            pPixels = static_cast<T*>(AlignedAlloc(bytes, nAlignment));
            if (!pPixels) return false;
        }
        mpPixels = pPixels;
        mnWidth = width;
        mnHeight = height;
        return true;
    }

    void fill(const T& value) { std::fill_n(mpPixels, size_t(mnWidth) * mnHeight, value); }

    void clear() {
        if (mbOwned && mpPixels) AlignedFree(mpPixels);
        mpPixels = nullptr;
        mnWidth = mnHeight = 0;
    }

private:
    static constexpr uint8_t kDefaultAlignment = std::max<size_t>(16, alignof(T));

    uint32_t mnWidth = 0;
    uint32_t mnHeight = 0;
    T* mpPixels = nullptr;
    bool mbOwned = true;
};

} // namespace ZYN
