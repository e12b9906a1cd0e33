/*
 * Turns a binary build into nodes of up to eight children and leaves of triangle blocks, written
 * as one run of cache lines. plan() goes from the leaves up, finds the cheapest arrangement and
 * notes its choices in the forks; measure() follows these choices and adds up the lines below each
 * remaining node. With all sizes known, pack() can give every child a range of its own, and
 * several threads can write at once. The order is therefore fixed: plan, measure, pack.
 */
#include "zyn/rayquery/TreePacker.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_invoke.h>

#include <algorithm>
#include <array>
#include <limits>
#include <memory>

namespace ZYN {
namespace {

constexpr int kPlaces = RayQueryNode::kSize;
constexpr uint32_t kMostInLeaf = RayQueryRef::kMaxBlocks * TriangleBlock::kSize;
constexpr uint32_t kOwnThread = 1 << 12; // as many lines are worth a thread

// What a ray pays for a node, for each block of triangles, and for each child that it reaches: much
// the same, since all of them are decisions that no processor can foresee.
constexpr float kVisit = 1, kBlock = 1, kReached = 1;

// Rounds down, so it is meant for types that fill whole lines: the 256 bytes of a RayQueryNode
// make 4.
template <class T>
constexpr uint32_t linesOf() {
    return sizeof(T) / RayQueryTree::kLineSize;
}

// How many of `places` the first child gets when both children of a node share them. 0 where the
// node had better take one place as a whole.
int getShare(const BuildNode::Fork& fork, int places) {
    // Each number of places from 2 to 8 has four bits of its own, 28 in all; for 5 places they
    // start at bit 12. A share is at most 7, so it fits.
    return fork.mnShares >> 4 * (places - 2) & 15;
}
// The bits are only added, so a field must still be 0 when it is set. New forks start that way,
// and a build is to be planned once.
void setShare(BuildNode::Fork* fork, int places, int share) {
    fork->mnShares |= static_cast<uint32_t>(share) << 4 * (places - 2);
}

bool isLeaf(const BuildNode& node) { return !node.isFork() || node.getFork().mbTogether; }

// The surface stands for how likely a ray is to reach the box. A leaf of two blocks costs three
// times its surface: one for reaching it and two for the blocks.
float costOfLeaf(float surface, uint32_t triangles) {
    return surface * (kReached + kBlock * TriangleBlock::countFor(triangles));
}

uint32_t linesOfLeaf(uint32_t triangles) {
    return TriangleBlock::countFor(triangles) * linesOf<TriangleBlock>();
}

// The costs never rise with i, because a node may leave places unused.
struct Plan {
    uint32_t mnTriangles;
    float mfCosts[kPlaces - 1]; // [i]: the least for a node that may take i + 1 places in another
};

Plan plan(BuildNode* node);

std::array<Plan, 2> planChildren(const BuildNode::Fork& fork) {
    std::array<Plan, 2> plans;
    const auto planChild = [&](int i) { plans[i] = plan(fork.mpChildren + i); };
    if (fork.mbLarge) {
        tbb::parallel_invoke([&] { planChild(0); }, [&] { planChild(1); });
    } else {
        planChild(0);
        planChild(1);
    }
    return plans;
}

Plan plan(BuildNode* node) {
    const float surface = node->getBox().halfSurface();
    Plan result;
    if (!node->isFork()) {
        result.mnTriangles = static_cast<uint32_t>(node->getTriangles().size());
        node->mfCost = costOfLeaf(surface, result.mnTriangles);
        // A leaf takes one place however many it is offered.
        std::ranges::fill(result.mfCosts, node->mfCost);
        return result;
    }
    BuildNode::Fork& fork = node->getFork();
    const auto [a, b] = planChildren(fork);
    result.mnTriangles = a.mnTriangles + b.mnTriangles;

    // shared[n] is the least cost when the fork itself disappears and its two children divide n
    // places of the node above. For 3 places the divisions 1 + 2 and 2 + 1 are compared.
    float shared[kPlaces + 1];
    int shares[kPlaces + 1];
    for (int places = 2; places <= kPlaces; ++places) {
        shared[places] = std::numeric_limits<float>::infinity();
        // If all costs overflow to infinity, none is accepted below, and 1 is still a valid share.
        // A 0 would send a child no place at all.
        shares[places] = 1;
        for (int share = 1; share < places; ++share) {
            const float cost = a.mfCosts[share - 1] + b.mfCosts[places - share - 1];
            if (cost >= shared[places]) continue;
            shared[places] = cost;
            shares[places] = share;
        }
    }
    setShare(&fork, kPlaces, shares[kPlaces]);
    // The cost as a node of its own, which has all eight places to give to its children.
    result.mfCosts[0] = surface * (kReached + kVisit) + shared[kPlaces];
    const float together = costOfLeaf(surface, result.mnTriangles);
    // A tie goes to the single leaf. The limit is what a reference can count, 7 blocks, and
    // packLeaf() sizes its array by it. The lines are noted here because measure() passes over
    // leaves.
    if (result.mnTriangles <= kMostInLeaf && together <= result.mfCosts[0]) {
        result.mfCosts[0] = together;
        fork.mbTogether = true;
        fork.mnLines = linesOfLeaf(result.mnTriangles);
    }
    for (int places = 2; places < kPlaces; ++places) {
        result.mfCosts[places - 1] = std::min(result.mfCosts[places - 2], shared[places]);
        // The share stays 0 where more places bring no gain. If one place costs 10, sharing 2
        // costs 12 and sharing 3 costs 9, the costs are 10, 10, 9 and only the share for 3 is set.
        if (shared[places] < result.mfCosts[places - 2]) setShare(&fork, places, shares[places]);
    }
    node->mfCost = result.mfCosts[0];
    return result;
}

// The children of a node of eight. Shadow rays visit them in this order, and end at the first hit:
// what is large and holds little stops most for the least.
struct Children {
    BuildNode* mpNodes[kPlaces];
    int mnCount = 0;

    // Follows the shares from plan() down to the nodes that keep a place, and sorts them by
    // insertion as it goes. measure() and packNode() both rely on getting the same children.
    explicit Children(const BuildNode::Fork& parent) {
        share(parent, kPlaces);
        float promises[kPlaces];
        for (int i = 0; i < mnCount; ++i) {
            BuildNode* const node = mpNodes[i];
            const float surface = node->getBox().halfSurface();
            // With a surface of 10, a leaf of one block costs 20 and promises 5; one of three
            // blocks costs 40 and promises 2.5, so it comes later.
            const float promise = surface * surface / node->mfCost;
            int place = i;
            for (; place > 0 && promises[place - 1] < promise; --place) {
                promises[place] = promises[place - 1];
                mpNodes[place] = mpNodes[place - 1];
            }
            promises[place] = promise;
            mpNodes[place] = node;
        }
    }

private:
    void share(const BuildNode::Fork& parent, int places) {
        const int first = getShare(parent, places);
        add(parent.mpChildren, first);
        add(parent.mpChildren + 1, places - first);
    }
    void add(BuildNode* node, int places) {
        // No share means that fewer places are as good, so the next smaller number is tried, down
        // to 1, where the node stays whole.
        while (places > 1 && node->isFork() && !getShare(node->getFork(), places))
            --places;
        if (places == 1 || !node->isFork())
            mpNodes[mnCount++] = node;
        else
            share(node->getFork(), places);
    }
};

// Where the next object is written to.
struct Place {
    char* mpMemory;
    uint32_t mnLine;

    // Advances only this copy of the place. packNode() and packLeaf() get theirs by value, so a
    // caller has to move its own past what they write.
    template <class T>
    T* take(uint32_t count, uint32_t* at) {
        *at = mnLine;
        mnLine += count * linesOf<T>();
        T* objects = reinterpret_cast<T*>(mpMemory + size_t(*at) * RayQueryTree::kLineSize);
        std::uninitialized_default_construct_n(objects, count);
        return objects;
    }
};

// Returns how many were written, so that the second child's triangles continue where the first
// child's end.
uint32_t collect(const BuildNode& node, const TriangleNumbers& numbers,
                 const Triangle** triangles) {
    if (!node.isFork()) {
        for (const uint32_t number : node.getTriangles())
            *triangles++ = &numbers[number];
        return static_cast<uint32_t>(node.getTriangles().size());
    }
    const BuildNode* const children = node.getFork().mpChildren;
    const uint32_t count = collect(children[0], numbers, triangles);
    return count + collect(children[1], numbers, triangles + count);
}

RayQueryRef packLeaf(const BuildNode& node, const TriangleNumbers& numbers, Place place) {
    const Triangle* triangles[kMostInLeaf];
    const uint32_t count = collect(node, numbers, triangles);
    // Those that rays treat alike stand together.
    const auto byFlags = [](const Triangle* a, const Triangle* b) {
        return (a->mFlags & 15) < (b->mFlags & 15);
    };
    // The check spares the sort, which may allocate a buffer, where the order is right already.
    // Being stable, it keeps the build's order among equal flags.
    if (!std::is_sorted(triangles, triangles + count, byFlags))
        std::stable_sort(triangles, triangles + count, byFlags);

    const uint32_t blocks = TriangleBlock::countFor(count);
    uint32_t at;
    TriangleBlock* first = place.take<TriangleBlock>(blocks, &at);
    for (uint32_t i = 0; i < count; ++i)
        first[i / TriangleBlock::kSize].set(i % TriangleBlock::kSize, *triangles[i]);
    return RayQueryRef::toLeaf(at, blocks);
}

// For a fork this holds only after measure(), or after plan() if its triangles make one leaf.
uint32_t getLines(const BuildNode& node) {
    if (node.isFork()) return node.getFork().mnLines;
    return linesOfLeaf(static_cast<uint32_t>(node.getTriangles().size()));
}

// Visits only the nodes that remain after sharing; a fork that gave its place to its children gets
// no size here.
void measure(BuildNode* node) {
    if (isLeaf(*node)) return;
    BuildNode::Fork& fork = node->getFork();
    const Children children(fork);
    const auto measureChild = [&](int i) { measure(children.mpNodes[i]); };
    if (fork.mbLarge)
        tbb::parallel_for(0, children.mnCount, measureChild);
    else
        for (int i = 0; i < children.mnCount; ++i)
            measureChild(i);
    size_t lines = linesOf<RayQueryNode>();
    for (int i = 0; i < children.mnCount; ++i)
        lines += getLines(*children.mpNodes[i]);
    // Limited instead of wrapped, so that a build too large for 32 bits still looks too large to
    // the tree's check for room.
    fork.mnLines = static_cast<uint32_t>(std::min<size_t>(lines, UINT32_MAX));
}

// A node's own triangles follow it, and then what is below.
RayQueryRef packNode(const BuildNode& from, const TriangleNumbers& numbers, Place place) {
    if (isLeaf(from)) return packLeaf(from, numbers, place);
    uint32_t at;
    RayQueryNode* node = place.take<RayQueryNode>(1, &at);
    for (int i = 0; i < kPlaces; ++i)
        node->clearChild(i);
    const Children children(from.getFork());
    Place places[kPlaces];
    for (const bool leaves : {true, false})
        for (int i = 0; i < children.mnCount; ++i) {
            if (isLeaf(*children.mpNodes[i]) != leaves) continue;
            places[i] = place;
            place.mnLine += getLines(*children.mpNodes[i]);
        }
    // Each call writes its own place in the node and its own range of lines, so the calls need no
    // lock.
    const auto packChild = [&](int i) {
        const BuildNode& child = *children.mpNodes[i];
        node->setChild(i, child.getBox().toBBox(), packNode(child, numbers, places[i]));
    };
    if (from.getFork().mnLines >= kOwnThread)
        tbb::parallel_for(0, children.mnCount, packChild);
    else
        for (int i = 0; i < children.mnCount; ++i)
            packChild(i);
    return RayQueryRef::toNode(at);
}

} // namespace

// Writes its decisions into the build's nodes and keeps a pointer to the root, so the build has to
// outlive the packer.
TreePacker::TreePacker(BuildNode* root, const TriangleNumbers& triangles)
    : mpRoot(root), mNumbers(triangles) {
    plan(root);
    measure(root);
}

size_t TreePacker::getLines() const { return ZYN::getLines(*mpRoot); }

// `memory` is the start of the whole tree, not of this build, since references count from there.
// The build fills getLines() lines from `line` on.
RayQueryRef TreePacker::pack(char* memory, uint32_t line) const {
    return packNode(*mpRoot, mNumbers, {memory, line});
}

} // namespace ZYN
