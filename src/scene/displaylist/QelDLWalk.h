// Visits a display list level by level: a node, its children in order, then their children.
// Scene-wide face ids, and every answer that is "the first" of some kind, depend on this order.
//
//     for (QelDLNode* node : QelDLWalk(displayList.rootNode)) ...
//
// Null gives an empty walk. Memory is only allocated beyond kGroupsInPlace groups.
#pragma once

#include <array>
#include <cstddef>
#include <iterator>
#include <memory_resource>
#include <vector>

#include "records/QelDisplayList.h"

class QelDLWalk {
public:
    static constexpr size_t kGroupsInPlace = 256;

    explicit QelDLWalk(QelDLNode* start) : fStart(start) { fFamilies.reserve(kGroupsInPlace); }
    QelDLWalk(const QelDLWalk&) = delete;
    QelDLWalk& operator=(const QelDLWalk&) = delete;

    class Iterator {
    public:
        QelDLNode* operator*() const { return fNode; }
        Iterator& operator++() {
            fNode = fWalk->Next(fNode);
            return *this;
        }
        bool operator==(std::default_sentinel_t) const { return !fNode; }

    private:
        friend QelDLWalk;
        Iterator(QelDLWalk* walk, QelDLNode* node) : fWalk(walk), fNode(node) {}

        QelDLWalk* fWalk;
        QelDLNode* fNode;
    };

    Iterator begin() { return {this, fStart}; }
    std::default_sentinel_t end() const { return {}; }

private:
    QelDLNode* Next(const QelDLNode* node) {
        if (node->firstChild) fFamilies.push_back(node->firstChild);
        if (node != fStart && node->nextSibling) return node->nextSibling;
        return fNextFamily < fFamilies.size() ? fFamilies[fNextFamily++] : nullptr;
    }

    QelDLNode* fStart;
    std::array<QelDLNode*, kGroupsInPlace> fPlace;
    std::pmr::monotonic_buffer_resource fMemory{fPlace.data(), sizeof fPlace};
    std::pmr::vector<QelDLNode*> fFamilies{&fMemory}; // first children, in walk order
    size_t fNextFamily = 0;
};
