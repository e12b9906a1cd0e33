#pragma once

#include <cstdint>

#include "base/QelMemory.h"

// The elements of a loose tree: any number of linked lists in one growing array. A list is
// identified by its first slot. Slots count from 1; 0 ends a list.
class ElementSlots {
public:
    struct Slot {
        uint32_t id; // the caller's
        uint32_t next;
    };

    Slot& operator[](uint32_t slot) { return fSlots.get()[slot - 1]; }
    const Slot& operator[](uint32_t slot) const { return fSlots.get()[slot - 1]; }

    // Adds an element to the front of a list. Not valid while IsFull().
    uint32_t Add(uint32_t id, uint32_t* head);
    bool IsFull() const { return fFreeHead == 0; }

    // False without memory; nothing changes then.
    bool Grow();
    uint32_t GetCapacity() const { return fCapacity; }
    uint32_t GetNextCapacity() const;

    void Release();

private:
    QelMemoryPtr<Slot[]> fSlots;
    uint32_t fCapacity = 0;
    uint32_t fFreeHead = 0;
};

// Moves an array to a larger block. False without memory; the array is unchanged then.
template <typename T>
bool GrowElementArray(QelMemoryPtr<T[]>* array, uint32_t oldCount, uint32_t newCount) {
    void* block =
        QelMemoryRealloc(array->get(), newCount * sizeof(T), size_t(oldCount) * sizeof(T));
    if (!block) return false;
    static_cast<void>(array->release()); // freed by the move
    array->reset(static_cast<T*>(block));
    return true;
}
