#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <type_traits>

#include "zyn/core/Trace.h"
#include "zyn/core/memory/Memory.h"

namespace ZYN {

// A fixed-size array in the library allocator's memory, with uninitialised elements. Check
// getSize() or the result of resize(): the array is empty if there is no memory.
template <class T>
class Array1D {
    static_assert(std::is_trivially_copyable_v<T> && std::is_trivially_destructible_v<T>);

public:
    Array1D() = default;
    explicit Array1D(int32_t size, uint8_t alignment = kDefaultAlignment) : mnAlignment(alignment) {
        resize(size, false);
    }
    ~Array1D() { clear(); }
    Array1D(const Array1D&) = delete;
    Array1D& operator=(const Array1D&) = delete;

    int32_t getSize() const { return mnSize; }

    T& operator[](int32_t nX) {
        ZYN_QEL_ASSERT(nX >= 0 && nX < mnSize);
        return mpData[nX];
    }
    const T& operator[](int32_t nX) const {
        ZYN_QEL_ASSERT(nX >= 0 && nX < mnSize);
        return mpData[nX];
    }

    T* begin() { return mpData; }
    T* end() { return mpData + mnSize; }
    const T* begin() const { return mpData; }
    const T* end() const { return mpData + mnSize; }

    // `keep` copies the old elements as far as they fit.
    bool resize(int32_t size, bool keep) {
        size = std::max(size, 0);
        T* data = static_cast<T*>(AlignedAlloc(uint64_t(size) * sizeof(T), mnAlignment));
        if (data && keep && mnSize > 0)
            std::memcpy(static_cast<void*>(data), mpData, sizeof(T) * std::min(size, mnSize));
        clear();
        if (!data) return false;
        mpData = data;
        mnSize = size;
        return true;
    }

    void clear() {
        if (mpData) AlignedFree(mpData);
        mpData = nullptr;
        mnSize = 0;
    }

private:
    static constexpr uint8_t kDefaultAlignment = std::max<size_t>(16, alignof(T));

    int32_t mnSize = 0;
    uint8_t mnAlignment = kDefaultAlignment;
    T* mpData = nullptr;
};

} // namespace ZYN
