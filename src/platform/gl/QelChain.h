// A list that lives in its items, each of which has an `fNext`. A host may end the engine when the
// library's variables are gone already; this one has nothing that could be gone.
#pragma once

template <typename Item>
class QelChain {
public:
    Item* First() const { return fFirst; } // the latest
    void Add(Item* item) {
        item->fNext = fFirst;
        fFirst = item;
    }
    void Remove(const Item* item) { // if it is there
        Item** place = &fFirst;
        while (*place && *place != item)
            place = &(*place)->fNext;
        if (*place) *place = item->fNext;
    }

private:
    Item* fFirst = nullptr;
};
