#pragma once

#include <deque>

// The work list of tree walks, for clients; nothing in the library uses it. Despite its name it is
// a queue: a walk that pushes a node's children in order visits the tree level by level.
//
// Items are borrowed. Null is a legal item, so ask IsEmpty() instead of testing what Pop() returns.
template <typename Item>
class QelStack {
public:
    void Push(Item* item) { fItems.push_back(item); }

    // NULL when the queue is empty.
    Item* Pop() {
        if (fItems.empty()) return nullptr;
        Item* item = fItems.front();
        fItems.pop_front();
        return item;
    }

    bool IsEmpty() const { return fItems.empty(); }

private:
    std::deque<Item*> fItems;
};
