/*
 * Hands out list slots from a chain of free ones and lengthens that chain when the array grows.
 * Links are slot numbers, so they survive a move of the array.
 */
#include "grids/loose/ElementSlots.h"

#include <algorithm>

uint32_t ElementSlots::Add(uint32_t id, uint32_t* head) {
    const uint32_t slot = fFreeHead;
    fFreeHead = (*this)[slot].next;
    (*this)[slot] = {id, *head};
    *head = slot;
    return slot;
}

uint32_t ElementSlots::GetNextCapacity() const {
    if (fCapacity == 0) return 256;
    const uint64_t next = uint64_t(fCapacity) * (fCapacity < 16'384 ? 4 : 2);
    return static_cast<uint32_t>(std::min<uint64_t>(next, UINT32_MAX));
}

bool ElementSlots::Grow() {
    const uint32_t capacity = GetNextCapacity();
    // The capacity stops at UINT32_MAX, where an equal result means failure.
    if (capacity == fCapacity || !GrowElementArray(&fSlots, fCapacity, capacity)) return false;
    // Chains the new slots in ascending order, ahead of any still free.
    for (uint32_t slot = fCapacity + 1; slot < capacity; ++slot)
        (*this)[slot].next = slot + 1;
    (*this)[capacity].next = fFreeHead;
    fFreeHead = fCapacity + 1;
    fCapacity = capacity;
    return true;
}

void ElementSlots::Release() {
    fSlots.reset();
    fCapacity = fFreeHead = 0;
}
