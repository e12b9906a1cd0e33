#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>

#include "zyn/core/Trace.h"
#include "zyn/core/memory/Memory.h"

namespace ZYN {

// A growable array in the library allocator's memory. Unlike std::vector it reports a lack of
// memory by its result, and then keeps its contents.
template <class T>
class GrowableArray {
    static_assert(std::is_nothrow_move_constructible_v<T>);

public:
    GrowableArray() = default;
    ~GrowableArray() { clear(); }
    GrowableArray(const GrowableArray&) = delete;
    GrowableArray& operator=(const GrowableArray&) = delete;

    int32_t getSize() const { return mnSize; }
    int32_t getCapacity() const { return mnCapacity; }
    bool isEmpty() const { return mnSize == 0; }

    // The address of an element; the index may also be that of the end.
    T* index(int32_t nX) {
        ZYN_QEL_ASSERT(nX >= 0 && nX <= mnSize);
        return mpData + nX;
    }
    const T* index(int32_t nX) const {
        ZYN_QEL_ASSERT(nX >= 0 && nX <= mnSize);
        return mpData + nX;
    }
    T& operator[](int32_t nX) { return *index(nX); }
    const T& operator[](int32_t nX) const { return *index(nX); }

    T* begin() { return mpData; }
    T* end() { return mpData + mnSize; }
    const T* begin() const { return mpData; }
    const T* end() const { return mpData + mnSize; }

    // The first element that equals x, or -1.
    int32_t find(const T& x) const {
        const T* found = std::find(begin(), end(), x);
        return found == end() ? -1 : static_cast<int32_t>(found - begin());
    }

    // False, and nothing changes, when there is no memory.
    bool push(const T& x) {
        T copy(x); // x may be an element of this very array, which is about to move
        if (mnSize == mnCapacity && !grow()) return false;
        new (mpData + mnSize) T(std::move(copy));
        ++mnSize;
        return true;
    }

    void pop() {
        ZYN_QEL_ASSERT(mnSize != 0);
        if (mnSize == 0) return;
        std::destroy_at(mpData + --mnSize);
        shrink();
    }

    // The last element takes the place of the removed one.
    void removeAt(int32_t nX) {
        ZYN_QEL_ASSERT(mnSize != 0);
        ZYN_QEL_ASSERT(nX >= 0 && nX < mnSize);
        if (nX < 0 || nX >= mnSize) return;
        if (nX != mnSize - 1) mpData[nX] = std::move(mpData[mnSize - 1]);
        pop();
    }

    // New elements of plain types hold nothing in particular; others are constructed. False, and
    // nothing changes, when there is no memory.
    bool setSize(int32_t size) {
        size = std::max(size, 0);
        if (size > mnCapacity && !setCapacity(size, true)) return false;
        if (size > mnSize)
            std::uninitialized_default_construct(mpData + mnSize, mpData + size);
        else
            std::destroy(mpData + size, mpData + mnSize);
        mnSize = size;
        return true;
    }

    // Room for exactly that many elements; `keep` says whether those that it holds stay. False, and
    // nothing changes, when there is no memory.
    bool setCapacity(int32_t capacity, bool keep) {
        capacity = std::max(capacity, 0);
        T* data = nullptr;
        if (capacity > 0) {
            data = static_cast<T*>(AlignedAlloc(uint64_t(capacity) * sizeof(T), kAlignment));
            if (!data) return false;
        }
        const int32_t kept = keep ? std::min(mnSize, capacity) : 0;
        std::uninitialized_move(mpData, mpData + kept, data);
        clear();
        mpData = data;
        mnCapacity = capacity;
        mnSize = kept;
        return true;
    }

    // Takes over elements that were constructed in place, in the room of an empty array.
    void adopt(int32_t size) {
        ZYN_QEL_ASSERT(isEmpty() && size <= mnCapacity);
        mnSize = size;
    }

    void clear() {
        std::destroy(begin(), end());
        if (mpData) AlignedFree(mpData);
        mpData = nullptr;
        mnSize = mnCapacity = 0;
    }

private:
    static constexpr uint8_t kAlignment = std::max<size_t>(16, alignof(T));

    bool grow() {
        if (mnCapacity == INT32_MAX) return false;
        const int64_t doubled = mnCapacity ? int64_t(mnCapacity) * 2 : 8;
        return setCapacity(static_cast<int32_t>(std::min<int64_t>(doubled, INT32_MAX)), true);
    }

    // A long-lived array gives back what it no longer needs; a small one isn't worth the trouble.
    void shrink() {
        if (mnSize >= 8 && mnSize < mnCapacity - mnSize) setCapacity(mnCapacity / 2, true);
    }

    int32_t mnSize = 0;
    int32_t mnCapacity = 0;
    T* mpData = nullptr;
};

} // namespace ZYN
