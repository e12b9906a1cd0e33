#include "zyn/primitives/PrimitiveBVH.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "zyn/ray/Ray.h"

namespace ZYN {
namespace {

constexpr float kInvSqrt3 = 0.57735026919f;
constexpr float4 kDiagonals[4] = {{kInvSqrt3, kInvSqrt3, kInvSqrt3, 0},
                                  {kInvSqrt3, -kInvSqrt3, kInvSqrt3, 0},
                                  {-kInvSqrt3, kInvSqrt3, kInvSqrt3, 0},
                                  {-kInvSqrt3, -kInvSqrt3, kInvSqrt3, 0}};

constexpr int32_t kOwnThread = 1 << 12; // as many primitives are worth a thread

// Calls work(i) for each i below `count`.
template <class Work>
void forEachOnAllThreads(int32_t count, const Work& work) {
    tbb::parallel_for(tbb::blocked_range<int32_t>(0, count, kOwnThread), [&](const auto& range) {
        for (int32_t i = range.begin(); i < range.end(); ++i)
            work(i);
    });
}

// The bounds along x, y, z and the diagonals; empty to begin with.
struct Bounds {
    float4 mBox[2] = {float4(FLT_MAX), float4(-FLT_MAX)};
    float4 mSlabs[2] = {float4(FLT_MAX), float4(-FLT_MAX)}; // a diagonal in each lane

    Bounds() = default;
    explicit Bounds(const Primitive& primitive)
        : mBox{primitive.getBoundsMin(), primitive.getBoundsMax()} {
        primitive.getSlabMin(&mSlabs[0].x, kDiagonals);
        primitive.getSlabMax(&mSlabs[1].x, kDiagonals);
    }

    void extend(const Bounds& other) {
        mBox[0] = Min(mBox[0], other.mBox[0]);
        mBox[1] = Max(mBox[1], other.mBox[1]);
        mSlabs[0] = Min(mSlabs[0], other.mSlabs[0]);
        mSlabs[1] = Max(mSlabs[1], other.mSlabs[1]);
    }

    // Moved outwards by more than the rounding errors of the ray test.
    float widenedAt(int axis, int side) const {
        const float at = axis < 3 ? mBox[side][axis] : mSlabs[side][axis - 3];
        return at + std::abs(at) * (side ? 1e-6f : -1e-6f);
    }
};

// A primitive during sorting.
struct Item {
    float4 mMin; // w holds the bits of the primitive's place so far
    float4 mMax;

    float4 getCentre() const { return mMin + mMax; } // twice as far out, which is as good
    int32_t place() const { return std::bit_cast<int32_t>(mMin.w); }
};

struct Range {
    Item *mpBegin, *mpEnd;

    ptrdiff_t size() const { return mpEnd - mpBegin; }

    // The first half is the larger one.
    Range cutOffSecondHalf() {
        Item* const middle = mpBegin + (size() + 1) / 2;
        return {middle, std::exchange(mpEnd, middle)};
    }

    // Before that: sorts by the axis on which the centres spread most; of equal axes by the last
    // one. Using the extents wouldn't separate long shapes side by side.
    void sortHalves() const {
        float4 low(FLT_MAX), high(-FLT_MAX);
        for (const Item* item = mpBegin; item != mpEnd; ++item) {
            const float4 centre = item->getCentre();
            low = Min(low, centre);
            high = Max(high, centre);
        }
        const float4 extent = high - low;
        int axis = extent.x > extent.y ? 0 : 1;
        if (extent[axis] <= extent.z) axis = 2;

        // Shapes are in the middle of their boxes.
        const auto isBefore = [axis](const Item& a, const Item& b) {
            return a.getCentre()[axis] < b.getCentre()[axis];
        };
        std::nth_element(mpBegin, mpBegin + (size() + 1) / 2, mpEnd, isBefore);
    }
};

} // namespace

struct PrimitiveBVH::Builder {
    const Primitives& mPrimitives;
    const Item* mpItems;
    Node* mpNodes;
    bool mbIsSorted;

    // The number of nodes needed for `levels` halvings of a range.
    static int32_t countNodes(int levels) {
        const int32_t fourfold = ((1 << (levels & ~1)) - 1) / 3; // 1 + 4 + 16 ...
        return levels % 2 ? 1 + 2 * fourfold : fourfold;
    }

    // Calls work(i) for each part of a range, of which the first is the largest.
    template <class Work>
    static void forEach(const Range* parts, int count, const Work& work) {
        if (parts[0].size() >= kOwnThread)
            tbb::parallel_for(0, count, work, tbb::simple_partitioner());
        else
            for (int i = 0; i < count; ++i)
                work(i);
    }

    // With an odd number of levels this node is half empty, instead of all those at the bottom.
    Bounds addTree(const Range& range, int levels, int32_t place) const {
        Range parts[kWidth] = {range};
        int count = 1;
        const int rounds = levels % 2 ? 1 : 2;
        for (int round = 0; round < rounds; ++round) {
            const int before = count;
            forEach(parts, before, [&](int i) {
                if (parts[i].size() < 2) return;
                if (!mbIsSorted) parts[i].sortHalves();
                parts[before + i] = parts[i].cutOffSecondHalf();
            });
            while (count < 2 * before && parts[count].size() > 0)
                ++count;
        }
        return addNode(parts, count, levels - rounds, place);
    }

    // A node whose children have the given parts, each with `levels` more halvings below it. There
    // is room for their nodes behind it, so that each can be made on another thread.
    Bounds addNode(const Range* parts, int count, int levels, int32_t place) const {
        Node& node = mpNodes[place];
        node.mnUsedLanes = (1 << count) - 1;
        Bounds bounds[kWidth];
        std::ranges::fill(node.mChildren, 0);
        forEach(parts, count, [&](int lane) {
            if (parts[lane].size() == 1) {
                const Item* item = parts[lane].mpBegin;
                bounds[lane] = Bounds(*mPrimitives[item->place()]);
                node.mChildren[lane] = ~static_cast<int32_t>(item - mpItems);
            } else {
                node.mChildren[lane] = place + 1 + lane * countNodes(levels);
                bounds[lane] = addTree(parts[lane], levels, node.mChildren[lane]);
            }
        });
        Bounds whole;
        for (int lane = 0; lane < kWidth; ++lane) {
            for (int axis = 0; axis < kAxes; ++axis) {
                for (int side = 0; side < 2; ++side)
                    node.mBounds[axis][side][lane] = bounds[lane].widenedAt(axis, side);
            }
            whole.extend(bounds[lane]);
        }
        return whole;
    }
};

bool PrimitiveBVH::build(Primitives* primitives, bool asBefore) {
    clear();
    const size_t size = primitives->size();
    GrowableArray<Item> items;
    if (size == 0 || size > INT32_MAX || !items.setSize(static_cast<int32_t>(size))) return false;
    const auto count = static_cast<int32_t>(size);
    const bool isSorted = asBefore && mOrder.size() == size;
    forEachOnAllThreads(count, [&](int32_t i) {
        Item& item = items.begin()[i];
        if (!isSorted) {
            const Primitive& primitive = *(*primitives)[i];
            item = {primitive.getBoundsMin(), primitive.getBoundsMax()};
        }
        item.mMin.w = std::bit_cast<float>(isSorted ? mOrder[i] : i);
    });

    Primitives sorted(size);
    std::vector<int32_t> order(size);
    const int levels = std::bit_width(size - 1);
    if (!mNodes.setSize(1 + Builder::countNodes(levels))) return false;
    const Range all{items.begin(), items.end()};
    Builder{*primitives, items.begin(), mNodes.begin(), isSorted}.addNode(&all, 1, levels, 0);

    forEachOnAllThreads(count, [&](int32_t i) {
        order[i] = items.begin()[i].place();
        sorted[i] = (*primitives)[order[i]];
        sorted[i]->mIndex = static_cast<uint32_t>(i);
    });
    primitives->swap(sorted);
    mOrder.swap(order);
    return true;
}

// A ray as the nodes need it: its start along each axis, and its length per unit.
struct PrimitiveBVH::Line {
    float4 mOrigin[kAxes], mInverse[kAxes];
    int mNearSide[kAxes]; // of the bounds: 0 the minimum, 1 the maximum
    float4 mStart;

    explicit Line(const Ray& ray) : mStart(std::max(ray.mfTMin, 0.0f)) {
        for (int axis = 0; axis < kAxes; ++axis) {
            const bool diagonal = axis >= 3;
            const float4& to = kDiagonals[diagonal ? axis - 3 : 0];
            const float origin = diagonal ? Dot3(to, ray.mOrigin) : ray.mOrigin[axis];
            const float direction = diagonal ? Dot3(to, ray.mDirection) : ray.mDirection[axis];
            // If the ray runs along a slab, this leads to either end of the world.
            const float inverse = 1 / (std::abs(direction) < 1e-20f ? 1e-20f : direction);
            mOrigin[axis] = float4(origin);
            mInverse[axis] = float4(inverse);
            mNearSide[axis] = inverse < 0;
        }
    }
};

// A child that the ray reaches at the distance mfEntry.
struct PrimitiveBVH::Pending {
    float mfEntry;
    int32_t mChild;
};

inline int PrimitiveBVH::reach(const Node& node, const Line& line, float farEnd, Pending* out) {
    float4 entry = line.mStart;
    float4 exit(farEnd);
    for (int axis = 0; axis < kAxes; ++axis) {
        const float4* bounds = node.mBounds[axis];
        const int nearSide = line.mNearSide[axis];
        entry = Max((bounds[nearSide] - line.mOrigin[axis]) * line.mInverse[axis], entry);
        exit = Min((bounds[1 - nearSide] - line.mOrigin[axis]) * line.mInverse[axis], exit);
    }

    int count = 0;
    unsigned lanes = _mm_movemask_ps(_mm_cmple_ps(entry, exit)) & node.mnUsedLanes;
    for (; lanes; lanes &= lanes - 1) {
        const int lane = std::countr_zero(lanes);
        const Pending reached{entry[lane], node.mChildren[lane]};
        int place = count++;
        for (; place > 0 && out[place - 1].mfEntry < reached.mfEntry; --place)
            out[place] = out[place - 1];
        out[place] = reached;
    }
    return count;
}

const Primitive* PrimitiveBVH::trace(HIT wanted, const Primitives& primitives, Ray* ray,
                                     bool* entered) const {
    // Every level leaves at most three children behind, and there are never more than 17 levels.
    Pending pending[64];
    const Line line(*ray);
    int count = reach(*mNodes.begin(), line, ray->mfTMax, pending);
    *entered = count > 0;
    const Primitive* hit = nullptr;
    while (count > 0) {
        const Pending next = pending[--count];
        if (next.mfEntry > ray->mfTMax) continue;
        if (next.mChild >= 0) {
            count += reach(mNodes.begin()[next.mChild], line, ray->mfTMax, pending + count);
            continue;
        }
        const Primitive* primitive = primitives[~next.mChild];
        if (!primitive->intersect(*ray, false)) continue;
        hit = primitive;
        if (wanted == HIT::ANY) break;
    }
    return hit;
}

const Primitive* PrimitiveBVH::descend(HIT wanted, int32_t child, const Line& line,
                                       const Primitives& primitives, Ray* ray) const {
    if (child < 0) {
        const Primitive* primitive = primitives[~child];
        return primitive->intersect(*ray, false) ? primitive : nullptr;
    }
    Pending children[kWidth];
    int count = reach(mNodes.begin()[child], line, ray->mfTMax, children);
    const Primitive* hit = nullptr;
    while (count > 0 && !(hit && wanted == HIT::ANY)) {
        const Pending& next = children[--count];
        if (next.mfEntry > ray->mfTMax) break;
        if (const Primitive* found = descend(wanted, next.mChild, line, primitives, ray))
            hit = found;
    }
    return hit;
}

const Primitive* PrimitiveBVH::traceRecursively(HIT wanted, const Primitives& primitives, Ray* ray,
                                                bool* entered) const {
    const Line line(*ray);
    Pending tree[kWidth];
    *entered = reach(*mNodes.begin(), line, ray->mfTMax, tree) > 0;
    return *entered ? descend(wanted, tree[0].mChild, line, primitives, ray) : nullptr;
}

} // namespace ZYN
