// A node holds eight boxes. A single ray is tested against all of them at once, a packet of four
// against one after the other; everything else is common. What rays reach is visited from near to
// far, and what waits is dropped once a nearer hit is found.
//
// Processors with AVX2 test eight boxes with one instruction, others with two. The answers are the
// same to the last bit.
#include "zyn/rayquery/TreeWalk.h"

#include <immintrin.h>

#include <algorithm>
#include <bit>

#include "zyn/core/Trace.h"
#include "zyn/ray/Frustum.h"

// Marks functions that need AVX2. They are called only where the processor has it.
#define ZYN_AVX2 __attribute__((target("avx2,bmi")))

namespace ZYN {
namespace {

// Widen a box by the rounding of its distances, so that a ray along an edge doesn't slip through
// between two boxes, nor through a scene that is flat or far away.
constexpr float kNearRounding = 0.9999996f;
constexpr float kFarRounding = 1.0000004f;

// The end of boxes that the ray meets first. Taken from the sign bit: compilers would turn a
// comparison into branches at each use.
inline size_t nearEnd(const Ray& ray, int axis) {
    return std::bit_cast<uint32_t>(ray.mDirection[axis]) >> 31;
}

// One ray and the interval that is left of it.
class RayInTree {
public:
    using Line = RayLine;

    explicit RayInTree(const Ray& ray)
        : mNear(_mm_set1_ps(ray.mfTMin)), mFar(_mm_set1_ps(ray.mfTMax * kFarRounding)) {
        for (int i = 0; i < 3; ++i) {
            mOrigin[i] = _mm_set1_ps(ray.mOrigin[i]);
            mInverse[i] = _mm_set1_ps(ray.mInverseDirection[i]);
            mFarInverse[i] = _mm_set1_ps(ray.mInverseDirection[i] * kFarRounding);
            mnNearEnd[i] = nearEnd(ray, i);
        }
    }

    // Which of the node's boxes the ray meets, and where.
    unsigned reach(const RayQueryNode& node, float distances[8]) const {
        return reachHalf(node, 0, distances) | reachHalf(node, 4, distances) << 4;
    }

    float getFar() const { return _mm_cvtss_f32(mFar); }
    void setFar(float distance) { mFar = _mm_set1_ps(distance * kFarRounding); }

private:
    unsigned reachHalf(const RayQueryNode& node, int first, float* distances) const {
        const auto distanceTo = [&](int axis, size_t end, const __m128* inverse) {
            const __m128 bounds = _mm_load_ps(node.mBounds[axis][end] + first);
            return _mm_mul_ps(_mm_sub_ps(bounds, mOrigin[axis]), inverse[axis]);
        };
        __m128 enter = mNear, leave = mFar;
        for (int i = 0; i < 3; ++i) {
            enter = _mm_max_ps(distanceTo(i, mnNearEnd[i], mInverse), enter);
            leave = _mm_min_ps(distanceTo(i, mnNearEnd[i] ^ 1, mFarInverse), leave);
        }
        _mm_store_ps(distances + first, enter);
        return _mm_movemask_ps(_mm_cmple_ps(enter, leave));
    }

    __m128 mOrigin[3], mInverse[3], mFarInverse[3], mNear, mFar;
    size_t mnNearEnd[3];
};

// Turning a ray to the axes of four triangles takes one instruction for each component.
class RayLineAvx {
public:
    static constexpr bool kIsPacket = false;

    ZYN_AVX2 explicit RayLineAvx(const Ray& ray) {
        const __m128 o = ray.mOrigin, d = ray.mDirection;
        mOrigin[0] = o;
        mOrigin[1] = _mm_shuffle_ps(o, o, _MM_SHUFFLE(3, 0, 2, 1));
        mOrigin[2] = _mm_shuffle_ps(o, o, _MM_SHUFFLE(3, 1, 0, 2));
        mDirection[0] = d;
        mDirection[1] = _mm_shuffle_ps(d, d, _MM_SHUFFLE(3, 0, 2, 1));
        mDirection[2] = _mm_shuffle_ps(d, d, _MM_SHUFFLE(3, 1, 0, 2));
    }
    ZYN_AVX2 TurnedLines turnTo(const TriangleBlock& block) const {
        const __m128i axes = block.getAxes(); // all but the two lowest bits are ignored
        return {_mm_permutevar_ps(mOrigin[1], axes),    _mm_permutevar_ps(mOrigin[2], axes),
                _mm_permutevar_ps(mOrigin[0], axes),    _mm_permutevar_ps(mDirection[1], axes),
                _mm_permutevar_ps(mDirection[2], axes), _mm_permutevar_ps(mDirection[0], axes)};
    }
    __m128 operator()(const float4& row) const { return row; }
    __m128 signs(const TriangleBlock& block) const { return block.getSigns(); }

private:
    __m128 mOrigin[3], mDirection[3]; // turned by so many axes
};

// The same with eight boxes in one register.
class RayInTreeAvx2 {
public:
    using Line = RayLineAvx;

    ZYN_AVX2 explicit RayInTreeAvx2(const Ray& ray)
        : mNear(_mm256_set1_ps(ray.mfTMin)), mFar(_mm256_set1_ps(ray.mfTMax * kFarRounding)) {
        for (int i = 0; i < 3; ++i) {
            mOrigin[i] = _mm256_set1_ps(ray.mOrigin[i]);
            mInverse[i] = _mm256_set1_ps(ray.mInverseDirection[i]);
            mFarInverse[i] = _mm256_set1_ps(ray.mInverseDirection[i] * kFarRounding);
            mnNearEnd[i] = nearEnd(ray, i);
        }
    }

    ZYN_AVX2 unsigned reach(const RayQueryNode& node, float distances[8]) const {
        const __m256 enter =
            _mm256_max_ps(_mm256_max_ps(distanceTo(node, 0, mnNearEnd[0], mInverse),
                                        distanceTo(node, 1, mnNearEnd[1], mInverse)),
                          _mm256_max_ps(distanceTo(node, 2, mnNearEnd[2], mInverse), mNear));
        const __m256 leave =
            _mm256_min_ps(_mm256_min_ps(distanceTo(node, 0, mnNearEnd[0] ^ 1, mFarInverse),
                                        distanceTo(node, 1, mnNearEnd[1] ^ 1, mFarInverse)),
                          _mm256_min_ps(distanceTo(node, 2, mnNearEnd[2] ^ 1, mFarInverse), mFar));
        _mm256_store_ps(distances, enter);
        return _mm256_movemask_ps(_mm256_cmp_ps(enter, leave, _CMP_LE_OQ));
    }

    ZYN_AVX2 float getFar() const { return _mm256_cvtss_f32(mFar); }
    ZYN_AVX2 void setFar(float distance) { mFar = _mm256_set1_ps(distance * kFarRounding); }

private:
    ZYN_AVX2 __m256 distanceTo(const RayQueryNode& node, int axis, size_t end,
                               const __m256* inverse) const {
        return _mm256_mul_ps(_mm256_sub_ps(_mm256_load_ps(node.mBounds[axis][end]), mOrigin[axis]),
                             inverse[axis]);
    }

    __m256 mOrigin[3], mInverse[3], mFarInverse[3], mNear, mFar;
    size_t mnNearEnd[3];
};

inline float lowest(__m128 v) {
    const __m128 pairs = _mm_min_ps(v, _mm_movehl_ps(v, v));
    return _mm_cvtss_f32(_mm_min_ss(pairs, _mm_shuffle_ps(pairs, pairs, 1)));
}

inline float highest(__m128 v) {
    const __m128 pairs = _mm_max_ps(v, _mm_movehl_ps(v, v));
    return _mm_cvtss_f32(_mm_max_ss(pairs, _mm_shuffle_ps(pairs, pairs, 1)));
}

// Four rays, which needn't run in the same direction. Each box is tested against all of them.
class PacketInTree {
public:
    explicit PacketInTree(const RayPacket4& packet)
        : mNear(packet.mEntryDistance), mFar(packet.mClosestDistance) {
        for (int i = 0; i < 3; ++i) {
            mOrigin[i] = packet.mOrigin[i];
            mInverse[i] = packet.mInverseDirection[i];
        }
        // Rays that miss the scene, or hold no numbers, reach nothing.
        const __m128i bits = _mm_setr_epi32(1, 2, 4, 8);
        const __m128i set = _mm_and_si128(_mm_set1_epi32(packet.mnActiveMask), bits);
        const __m128 active =
            _mm_and_ps(_mm_cmple_ps(mNear, mFar), _mm_castsi128_ps(_mm_cmpeq_epi32(set, bits)));
        mNear =
            _mm_or_ps(_mm_and_ps(active, mNear), _mm_andnot_ps(active, _mm_set1_ps(kBigValuef)));
    }

    unsigned reach(const RayQueryNode& node, float distances[8]) const {
        unsigned reached = 0;
        for (int child = 0; child < RayQueryNode::kSize; ++child) {
            __m128 enter = mNear, leave = mFar;
            for (int i = 0; i < 3; ++i) {
                const auto distanceTo = [&](int end) {
                    const __m128 bound = _mm_load1_ps(&node.mBounds[i][end][child]);
                    return _mm_mul_ps(_mm_sub_ps(bound, mOrigin[i]), mInverse[i]);
                };
                const __m128 lower = distanceTo(0), upper = distanceTo(1);
                enter = _mm_max_ps(enter, _mm_min_ps(lower, upper));
                leave = _mm_min_ps(leave, _mm_max_ps(lower, upper));
            }
            const __m128 meets = _mm_cmple_ps(enter, _mm_mul_ps(leave, _mm_set1_ps(kFarRounding)));
            if (!_mm_movemask_ps(meets)) continue;
            reached |= 1 << child;
            const __m128 elsewhere = _mm_andnot_ps(meets, _mm_set1_ps(kBigValuef));
            distances[child] = lowest(_mm_or_ps(_mm_and_ps(meets, enter), elsewhere));
        }
        return reached;
    }

    // Of the ray that still has the farthest to go.
    float getFar() const { return highest(mFar); }
    void setFar(const float4& distances) { mFar = distances; }

private:
    __m128 mOrigin[3], mInverse[3], mNear, mFar;
};

// Four rays of a camera, which differ little: eight boxes are tested at once against the bundle
// that holds the rays. It now and then meets a box that no ray does, which costs less than it
// saves.
class BundleInTree {
public:
    // Whether all rays meet the scene, and run towards the same end of each axis.
    static bool holds(const RayPacket4& packet) {
        int mixed = packet.mnActiveMask ^ 15;
        for (const float4& direction : packet.mInverseDirection) {
            const int negative = _mm_movemask_ps(direction);
            mixed |= negative != 0 && negative != 15;
        }
        return mixed == 0;
    }

    ZYN_AVX2 explicit BundleInTree(const RayPacket4& packet)
        : mNear(_mm256_set1_ps(lowest(packet.mEntryDistance))) {
        setFar(packet.mClosestDistance);
        for (int i = 0; i < 3; ++i) {
            const float ends[] = {lowest(packet.mOrigin[i]), highest(packet.mOrigin[i])};
            const float4& inverse = packet.mInverseDirection[i];
            mnNearEnd[i] = inverse.x < 0;
            mNearOrigin[i] = _mm256_set1_ps(ends[mnNearEnd[i] ^ 1]);
            mFarOrigin[i] = _mm256_set1_ps(ends[mnNearEnd[i]]);
            mLeast[i] = _mm256_set1_ps(lowest(inverse));
            mMost[i] = _mm256_set1_ps(highest(inverse));
        }
    }

    ZYN_AVX2 unsigned reach(const RayQueryNode& node, float distances[8]) const {
        __m256 enter = mNear, leave = mFar;
        for (int i = 0; i < 3; ++i) {
            const float* const nearEnds = node.mBounds[i][mnNearEnd[i]];
            const float* const farEnds = node.mBounds[i][mnNearEnd[i] ^ 1];
            const __m256 toNear = _mm256_sub_ps(_mm256_load_ps(nearEnds), mNearOrigin[i]);
            const __m256 toFar = _mm256_sub_ps(_mm256_load_ps(farEnds), mFarOrigin[i]);
            enter = _mm256_max_ps(
                _mm256_min_ps(_mm256_mul_ps(toNear, mLeast[i]), _mm256_mul_ps(toNear, mMost[i])),
                enter);
            leave = _mm256_min_ps(
                _mm256_max_ps(_mm256_mul_ps(toFar, mLeast[i]), _mm256_mul_ps(toFar, mMost[i])),
                leave);
        }
        _mm256_store_ps(distances, enter);
        leave = _mm256_mul_ps(leave, _mm256_set1_ps(kFarRounding));
        return _mm256_movemask_ps(_mm256_cmp_ps(enter, leave, _CMP_LE_OQ));
    }

    ZYN_AVX2 float getFar() const { return _mm256_cvtss_f32(mFar); }
    ZYN_AVX2 void setFar(const float4& distances) { mFar = _mm256_set1_ps(highest(distances)); }

private:
    // The origins that are nearest to and farthest from what lies ahead, and the range of the
    // inverse directions.
    __m256 mNearOrigin[3], mFarOrigin[3], mLeast[3], mMost[3];
    __m256 mNear, mFar;
    size_t mnNearEnd[3];
};

// A part of the tree that is yet to be visited. The distance stands above the reference, so that
// one comparison of whole numbers sorts them.
class Waiting {
public:
    Waiting() = default;
    Waiting(float distance, RayQueryRef ref)
        : mnKey(int64_t(std::bit_cast<int32_t>(distance)) << 32 | ref.getWord()) {}
    float getDistance() const { return std::bit_cast<float>(int32_t(mnKey >> 32)); }
    RayQueryRef getRef() const { return RayQueryRef::fromWord(static_cast<uint32_t>(mnKey)); }
    bool operator<(Waiting other) const { return mnKey < other.mnKey; }

    // Swaps the two unless the farther one comes first; without a branch, which no processor could
    // predict.
    static void sortFarFirst(Waiting& a, Waiting& b) {
        const int64_t difference = (a.mnKey ^ b.mnKey) & -int64_t(a < b);
        a.mnKey ^= difference;
        b.mnKey ^= difference;
    }

private:
    int64_t mnKey;
};

// Seven children wait at each level.
constexpr int kMostWaiting = (RayQueryNode::kSize - 1) * RayQueryTree::kMaxBuildDepth + 1;

// Calls visit(blocks, count) for the leaves that the rays reach, the nearest first, until it
// returns true.
template <class Rays, class Visit>
inline bool walkTree(const RayQueryTree& tree, const Rays& rays, Visit&& visit) {
    Waiting stack[kMostWaiting];
    Waiting* top = stack;
    RayQueryRef current = tree.getRoot();
    for (;;) {
        if (current.isNode()) {
            const RayQueryNode& node = *tree.getNode(current);
            alignas(32) float distances[RayQueryNode::kSize];
            unsigned reached = rays.reach(node, distances);
            const auto takeChild = [&] {
                const int child = __builtin_ctz(reached);
                reached &= reached - 1;
                tree.prefetch(node.mChildren[child]);
                return Waiting(distances[child], node.mChildren[child]);
            };
            if (reached) {
                Waiting a = takeChild();
                if (!reached) {
                    current = a.getRef();
                    continue;
                }
                Waiting b = takeChild();
                Waiting::sortFarFirst(a, b);
                if (!reached) {
                    *top++ = a;
                    current = b.getRef();
                    continue;
                }
                Waiting c = takeChild();
                Waiting::sortFarFirst(b, c);
                Waiting::sortFarFirst(a, b);
                Waiting* bottom = top;
                *top++ = a;
                *top++ = b;
                *top++ = c;
                while (reached) {
                    const Waiting more = takeChild();
                    Waiting* place = top++;
                    for (; place != bottom && place[-1] < more; --place)
                        *place = place[-1];
                    *place = more;
                }
                current = (--top)->getRef();
                continue;
            }
        } else {
            const TriangleBlock* const blocks = tree.getBlocks(current);
            if (visit(blocks, blocks + current.getBlockCount())) return true;
        }
        do {
            if (top == stack) return false;
            --top;
        } while (top->getDistance() > rays.getFar());
        current = top->getRef();
    }
}

// The same in any order, for rays that only ask whether there is anything: one from a surface to a
// lamp would otherwise search its own neighbourhood first.
template <class Rays, class Visit>
inline bool walkTreeUnsorted(const RayQueryTree& tree, const Rays& rays, Visit&& visit) {
    RayQueryRef stack[kMostWaiting];
    RayQueryRef* top = stack;
    RayQueryRef current = tree.getRoot();
    for (;;) {
        if (current.isNode()) {
            const RayQueryNode& node = *tree.getNode(current);
            alignas(32) float distances[RayQueryNode::kSize];
            if (unsigned reached = rays.reach(node, distances)) {
                current = node.mChildren[__builtin_ctz(reached)];
                tree.prefetch(current);
                while (reached &= reached - 1) {
                    *top = node.mChildren[__builtin_ctz(reached)];
                    tree.prefetch(*top++);
                }
                continue;
            }
        } else {
            const TriangleBlock* const blocks = tree.getBlocks(current);
            if (visit(blocks, blocks + current.getBlockCount())) return true;
        }
        if (top == stack) return false;
        current = *--top;
    }
}

// Where a ray leaves a box; negative when the box lies behind it, or when the ray holds no numbers
// and would reach every box.
inline float exitDistance(const BBox& box, const Ray& ray) {
    const float4 lower = (box.mvMin - ray.mOrigin) * ray.mInverseDirection;
    const float4 upper = (box.mvMax - ray.mOrigin) * ray.mInverseDirection;
    const float4 ends = Max(lower, upper);
    if (_mm_movemask_ps(_mm_cmpunord_ps(ends, ends)) & 7) return -1;
    return std::min(std::min(ends.x, ends.y), ends.z);
}

template <CULLING kCulling, class InTree>
inline void traceClosest(const RayQueryTree& tree, Ray* ray) {
    const float exit = exitDistance(tree.getBounds(), *ray);
    if (exit < 0) return;

    const FaceVisibility visibility = FaceVisibility::forRay(*ray);
    const typename InTree::Line line(*ray);
    InTree inTree(*ray);
    bool isHit = false;
    walkTree(tree, inTree, [&](const TriangleBlock* block, const TriangleBlock* end) {
        for (; block != end; ++block)
            if (intersectClosest<kCulling>(*block, line, visibility, ray)) {
                inTree.setFar(ray->mfTMax);
                isHit = true;
            }
        return false;
    });
    // Not before the walk, which would have to wait for it.
    if (!isHit) ray->mfTMax = std::min(ray->mfTMax, exit * kFarRounding);
}

template <CULLING kCulling, class InTree>
inline const Triangle* traceAny(const RayQueryTree& tree, const Ray& ray) {
    if (exitDistance(tree.getBounds(), ray) < 0) return nullptr;
    const FaceVisibility visibility = FaceVisibility::forRay(ray);
    const typename InTree::Line line(ray);
    const Triangle* blocker = nullptr;
    walkTreeUnsorted(tree, InTree(ray), [&](const TriangleBlock* block, const TriangleBlock* end) {
        for (; block != end && !blocker; ++block)
            blocker = intersectAny<kCulling>(*block, line, visibility, ray);
        return blocker != nullptr;
    });
    return blocker;
}

template <CULLING kCulling, class InTree>
inline void tracePacket(const RayQueryTree& tree, RayPacket4* packet) {
    InTree inTree(*packet);
    walkTree(tree, inTree, [&](const TriangleBlock* block, const TriangleBlock* end) {
        for (; block != end; ++block)
            if (intersectPacket<kCulling>(*block, packet)) inTree.setFar(packet->mClosestDistance);
        return false;
    });
}

template <CULLING kCulling>
ZYN_AVX2 __attribute__((flatten)) void traceClosestAvx2(const RayQueryTree& tree, Ray* ray) {
    traceClosest<kCulling, RayInTreeAvx2>(tree, ray);
}

template <CULLING kCulling>
ZYN_AVX2 __attribute__((flatten)) const Triangle* traceAnyAvx2(const RayQueryTree& tree,
                                                               const Ray& ray) {
    return traceAny<kCulling, RayInTreeAvx2>(tree, ray);
}

template <CULLING kCulling>
ZYN_AVX2 __attribute__((flatten)) void tracePacketAvx2(const RayQueryTree& tree,
                                                       RayPacket4* packet) {
    tracePacket<kCulling, BundleInTree>(tree, packet);
}

} // namespace

bool gWalkWithAvx2 = __builtin_cpu_supports("avx2") && __builtin_cpu_supports("bmi");

template <CULLING kCulling>
void traceTreeClosest(const RayQueryTree& tree, Ray* ray) {
    if (gWalkWithAvx2)
        traceClosestAvx2<kCulling>(tree, ray);
    else
        traceClosest<kCulling, RayInTree>(tree, ray);
}

template <CULLING kCulling>
const Triangle* traceTreeAny(const RayQueryTree& tree, const Ray& ray) {
    return gWalkWithAvx2 ? traceAnyAvx2<kCulling>(tree, ray)
                         : traceAny<kCulling, RayInTree>(tree, ray);
}

template <CULLING kCulling>
void traceTreePacket4(const RayQueryTree& tree, RayPacket4* packet) {
    const BBox& box = tree.getBounds();
    packet->mEntryDistance = packet->mMinDistance;
    packet->mClosestDistance = packet->mMaxDistance;
    for (int i = 0; i < 3; ++i) {
        const float4& inverse = packet->mInverseDirection[i];
        const float4 lower = (float4(box.mvMin[i]) - packet->mOrigin[i]) * inverse;
        const float4 upper = (float4(box.mvMax[i]) - packet->mOrigin[i]) * inverse;
        packet->mEntryDistance = Max(packet->mEntryDistance, Min(lower, upper) * kNearRounding);
        packet->mClosestDistance = Min(packet->mClosestDistance, Max(lower, upper) * kFarRounding);
    }
    const float4 reaches = _mm_cmple_ps(packet->mEntryDistance, packet->mClosestDistance);
    packet->mnActiveMask = _mm_movemask_ps(reaches);
    if (!packet->mnActiveMask) return;

    // Rays that come from afar start right before the scene. Rounding grows with the way, and with
    // it the border of what they hit.
    const float4 entry = packet->mEntryDistance, exit = packet->mClosestDistance;
    const float4 way = _mm_and_ps(reaches, entry);
    if (!_mm_movemask_ps(_mm_cmplt_ps(packet->mMinDistance, way)))
        return traversePacket4<kCulling>(tree, packet);
    const float4 origin[] = {packet->mOrigin[0], packet->mOrigin[1], packet->mOrigin[2]};
    for (int i = 0; i < 3; ++i)
        packet->mOrigin[i] += packet->mDirection[i] * way;
    packet->mEntryDistance = packet->mMinDistance - way;
    // Not up to the exit: the new start is rounded, and a flat scene may lie behind that. Rays that
    // miss the scene have no way to go.
    packet->mClosestDistance = _mm_and_ps(reaches, packet->mMaxDistance - way);
    traversePacket4<kCulling>(tree, packet);
    packet->mEntryDistance = entry;
    packet->mClosestDistance = Min(packet->mClosestDistance + way, exit);
    std::copy_n(origin, 3, packet->mOrigin);
}

template <CULLING kCulling>
void traceTreePacket4WithSignMask(const RayQueryTree& tree, RayPacket4* packet,
                                  int32_t nRaySignMask) {
    ZYN_QEL_ASSERT(nRaySignMask != Frustum::INCOHERENT);
    traceTreePacket4<kCulling>(tree, packet); // reads the signs off the rays, which costs nothing
}

template <CULLING kCulling>
void traversePacket4(const RayQueryTree& tree, RayPacket4* packet) {
    if (!packet->mnActiveMask) return;
    if (gWalkWithAvx2 && BundleInTree::holds(*packet))
        tracePacketAvx2<kCulling>(tree, packet);
    else
        tracePacket<kCulling, PacketInTree>(tree, packet);
}

template void traceTreeClosest<CULL_NONE>(const RayQueryTree&, Ray*);
template void traceTreeClosest<CULL_BACK>(const RayQueryTree&, Ray*);
template void traceTreeClosest<CULL_FRONT>(const RayQueryTree&, Ray*);
template void traceTreeClosest<CULL_ONE_SIDED>(const RayQueryTree&, Ray*);
template const Triangle* traceTreeAny<CULL_NONE>(const RayQueryTree&, const Ray&);
template const Triangle* traceTreeAny<CULL_BACK>(const RayQueryTree&, const Ray&);
template const Triangle* traceTreeAny<CULL_FRONT>(const RayQueryTree&, const Ray&);
template void traceTreePacket4<CULL_NONE>(const RayQueryTree&, RayPacket4*);
template void traceTreePacket4<CULL_BACK>(const RayQueryTree&, RayPacket4*);
template void traceTreePacket4<CULL_FRONT>(const RayQueryTree&, RayPacket4*);
template void traceTreePacket4<CULL_ONE_SIDED>(const RayQueryTree&, RayPacket4*);
template void traceTreePacket4WithSignMask<CULL_NONE>(const RayQueryTree&, RayPacket4*, int32_t);
template void traceTreePacket4WithSignMask<CULL_BACK>(const RayQueryTree&, RayPacket4*, int32_t);
template void traceTreePacket4WithSignMask<CULL_FRONT>(const RayQueryTree&, RayPacket4*, int32_t);
template void traceTreePacket4WithSignMask<CULL_ONE_SIDED>(const RayQueryTree&, RayPacket4*,
                                                           int32_t);
template void traversePacket4<CULL_NONE>(const RayQueryTree&, RayPacket4*);
template void traversePacket4<CULL_BACK>(const RayQueryTree&, RayPacket4*);
template void traversePacket4<CULL_FRONT>(const RayQueryTree&, RayPacket4*);

} // namespace ZYN
