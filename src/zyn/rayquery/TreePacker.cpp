#include "zyn/rayquery/TreePacker.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_invoke.h>

#include <algorithm>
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

// How many of `places` the first child gets when both children of a node share them. 0 where the
// node had better take one place as a whole.
int getShare(const BuildNode& node, int places) { return node.mnChoices >> 4 * (places - 2) & 15; }
void setShare(BuildNode* node, int places, int share) {
    node->mnChoices |= share << 4 * (places - 2);
}

// Marks a node whose triangles make one leaf.
constexpr uint32_t kTogether = 1u << 31;
bool isLeaf(const BuildNode& node) { return !node.mpChildren || node.mnChoices & kTogether; }

float costOfLeaf(const BuildNode& node) {
    return node.mBounds.halfSurface() * (kReached + kBlock * TriangleBlock::countFor(node.mnCount));
}

// mfCosts[i] is the least that rays pay for the node when it may take i + 1 places in another.
void plan(BuildNode* node) {
    node->mnChoices = 0;
    if (!node->mpChildren) {
        std::ranges::fill(node->mfCosts, costOfLeaf(*node));
        return;
    }
    BuildNode &a = node->mpChildren[0], &b = node->mpChildren[1];
    if (node->mbLarge) {
        tbb::parallel_invoke([&] { plan(&a); }, [&] { plan(&b); });
    } else {
        plan(&a);
        plan(&b);
    }
    node->mnCount = a.mnCount + b.mnCount;

    float shared[kPlaces + 1];
    int shares[kPlaces + 1];
    for (int places = 2; places <= kPlaces; ++places) {
        shared[places] = std::numeric_limits<float>::infinity();
        shares[places] = 1;
        for (int share = 1; share < places; ++share) {
            const float cost = a.mfCosts[share - 1] + b.mfCosts[places - share - 1];
            if (cost >= shared[places]) continue;
            shared[places] = cost;
            shares[places] = share;
        }
    }
    setShare(node, kPlaces, shares[kPlaces]);
    node->mfCosts[0] = node->mBounds.halfSurface() * (kReached + kVisit) + shared[kPlaces];
    if (node->mnCount <= kMostInLeaf && costOfLeaf(*node) <= node->mfCosts[0]) {
        node->mfCosts[0] = costOfLeaf(*node);
        node->mnChoices |= kTogether;
    }
    for (int places = 2; places < kPlaces; ++places) {
        node->mfCosts[places - 1] = std::min(node->mfCosts[places - 2], shared[places]);
        if (shared[places] < node->mfCosts[places - 2]) setShare(node, places, shares[places]);
    }
}

// The children of a node of eight. Shadow rays visit them in this order, and end at the first hit:
// what is large and holds little stops most for the least.
struct Children {
    BuildNode* mpNodes[kPlaces];
    int mnCount = 0;

    explicit Children(const BuildNode& parent) {
        share(parent, kPlaces);
        float promises[kPlaces];
        for (int i = 0; i < mnCount; ++i) {
            BuildNode* const node = mpNodes[i];
            const float surface = node->mBounds.halfSurface();
            const float promise = surface * surface / node->mfCosts[0];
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
    void share(const BuildNode& parent, int places) {
        const int first = getShare(parent, places);
        add(parent.mpChildren, first);
        add(parent.mpChildren + 1, places - first);
    }
    void add(BuildNode* node, int places) {
        while (places > 1 && node->mpChildren && !getShare(*node, places))
            --places;
        if (places == 1 || !node->mpChildren)
            mpNodes[mnCount++] = node;
        else
            share(*node, places);
    }
};

template <class T>
constexpr uint32_t linesOf() {
    return sizeof(T) / RayQueryTree::kLineSize;
}

// Where the next object is written to.
struct Place {
    char* mpMemory;
    uint32_t mnLine;

    template <class T>
    T* take(uint32_t count, uint32_t* at) {
        *at = mnLine;
        mnLine += count * linesOf<T>();
        T* objects = reinterpret_cast<T*>(mpMemory + size_t(*at) * RayQueryTree::kLineSize);
        std::uninitialized_default_construct_n(objects, count);
        return objects;
    }
};

uint32_t collect(const BuildNode& node, const Triangle** triangles) {
    if (!node.mpChildren) {
        for (uint32_t i = 0; i < node.mnCount; ++i)
            triangles[i] = node.mpTriangles[i].getTriangle();
        return node.mnCount;
    }
    const uint32_t count = collect(node.mpChildren[0], triangles);
    return count + collect(node.mpChildren[1], triangles + count);
}

RayQueryRef packLeaf(const BuildNode& node, Place place) {
    const Triangle* triangles[kMostInLeaf];
    const uint32_t count = collect(node, triangles);
    // Those that rays treat alike stand together.
    const auto byFlags = [](const Triangle* a, const Triangle* b) {
        return (a->mFlags & 15) < (b->mFlags & 15);
    };
    if (!std::is_sorted(triangles, triangles + count, byFlags))
        std::stable_sort(triangles, triangles + count, byFlags);

    const uint32_t blocks = TriangleBlock::countFor(count);
    uint32_t at;
    TriangleBlock* first = place.take<TriangleBlock>(blocks, &at);
    for (uint32_t i = 0; i < count; ++i)
        first[i / TriangleBlock::kSize].set(i % TriangleBlock::kSize, *triangles[i]);
    return RayQueryRef::toLeaf(at, blocks);
}

void measure(BuildNode* node) {
    if (isLeaf(*node)) {
        node->mnLines = TriangleBlock::countFor(node->mnCount) * linesOf<TriangleBlock>();
        return;
    }
    const Children children(*node);
    const auto measureChild = [&](int i) { measure(children.mpNodes[i]); };
    if (node->mbLarge)
        tbb::parallel_for(0, children.mnCount, measureChild);
    else
        for (int i = 0; i < children.mnCount; ++i)
            measureChild(i);
    size_t lines = linesOf<RayQueryNode>();
    for (int i = 0; i < children.mnCount; ++i)
        lines += children.mpNodes[i]->mnLines;
    node->mnLines = static_cast<uint32_t>(std::min<size_t>(lines, UINT32_MAX));
}

// A node's own triangles follow it, and then what is below.
RayQueryRef packNode(const BuildNode& from, Place place) {
    if (isLeaf(from)) return packLeaf(from, place);
    uint32_t at;
    RayQueryNode* node = place.take<RayQueryNode>(1, &at);
    for (int i = 0; i < kPlaces; ++i)
        node->clearChild(i);
    const Children children(from);
    Place places[kPlaces];
    for (const bool leaves : {true, false})
        for (int i = 0; i < children.mnCount; ++i) {
            if (isLeaf(*children.mpNodes[i]) != leaves) continue;
            places[i] = place;
            place.mnLine += children.mpNodes[i]->mnLines;
        }
    const auto packChild = [&](int i) {
        node->setChild(i, children.mpNodes[i]->mBounds, packNode(*children.mpNodes[i], places[i]));
    };
    if (from.mnLines >= kOwnThread)
        tbb::parallel_for(0, children.mnCount, packChild);
    else
        for (int i = 0; i < children.mnCount; ++i)
            packChild(i);
    return RayQueryRef::toNode(at);
}

} // namespace

TreePacker::TreePacker(BuildNode* root) : mpRoot(root) {
    plan(root);
    measure(root);
}

RayQueryRef TreePacker::pack(char* memory, uint32_t line) const {
    return packNode(*mpRoot, {memory, line});
}

} // namespace ZYN
