// The walk through the tree over a scene's triangles, and what rays ask it: the nearest hit, any
// hit, and the nearest hits of four camera rays at once.
//
// A node holds four boxes. A single ray is tested against all four with the same instructions that
// test four rays against one box; everything else is common. What a ray reaches is visited from
// near to far, and what waits is dropped once a nearer hit is found.
#pragma once

#include <algorithm>

#include "zyn/scene/RayQueryTree.h"

namespace ZYN {

// Widens the far end of a box by the rounding of its distance, so that a ray along an edge doesn't
// slip through between two boxes.
constexpr float kFarRounding = 1.0000004f;

// One ray and the interval that is left of it. The kernels compute in registers (__m128), not in
// float4, which the compiler keeps in memory.
class RayInTree {
public:
    explicit RayInTree(const Ray& ray)
        : mNear(_mm_set1_ps(ray.mfTMin)), mFar(_mm_set1_ps(ray.mfTMax)) {
        for (int i = 0; i < 3; ++i) {
            mOrigin[i] = _mm_set1_ps(ray.mOrigin[i]);
            mInverse[i] = _mm_set1_ps(ray.mInverseDirection[i]);
            mnNearEnd[i] = ray.mDirection[i] < 0;
        }
    }

    // Which of the node's boxes the ray meets, and where.
    int reach(const RayQueryNode& node, float distances[4]) const {
        const auto distanceTo = [&](int axis, int end) {
            return _mm_mul_ps(_mm_sub_ps(node.mBounds[axis][end], mOrigin[axis]), mInverse[axis]);
        };
        const __m128 enter =
            _mm_max_ps(_mm_max_ps(distanceTo(0, mnNearEnd[0]), distanceTo(1, mnNearEnd[1])),
                       _mm_max_ps(distanceTo(2, mnNearEnd[2]), mNear));
        const __m128 leave =
            _mm_min_ps(_mm_min_ps(distanceTo(0, mnNearEnd[0] ^ 1), distanceTo(1, mnNearEnd[1] ^ 1)),
                       _mm_min_ps(distanceTo(2, mnNearEnd[2] ^ 1), mFar));
        _mm_storeu_ps(distances, enter);
        return _mm_movemask_ps(_mm_cmple_ps(enter, _mm_mul_ps(leave, _mm_set1_ps(kFarRounding))));
    }

    float getFar() const { return _mm_cvtss_f32(mFar); }
    void setFar(float distance) { mFar = _mm_set1_ps(distance); }

private:
    __m128 mOrigin[3], mInverse[3], mNear, mFar;
    int mnNearEnd[3]; // the end of a box that the ray meets first
};

// Four rays, which needn't run in the same direction. Each box is tested against all of them.
class PacketInTree {
public:
    explicit PacketInTree(const RayPacket4& packet)
        : mNear(packet.mEntryDistance), mFar(packet.mClosestDistance) {
        for (int i = 0; i < 3; ++i) {
            mOrigin[i] = packet.mOrigin[i];
            mInverse[i] = packet.mInverseDirection[i];
        }
    }

    int reach(const RayQueryNode& node, float distances[4]) const {
        int reached = 0;
        for (int child = 0; child < 4; ++child) {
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
    static float lowest(__m128 v) {
        const __m128 pairs = _mm_min_ps(v, _mm_movehl_ps(v, v));
        return _mm_cvtss_f32(_mm_min_ss(pairs, _mm_shuffle_ps(pairs, pairs, 1)));
    }
    static float highest(__m128 v) {
        const __m128 pairs = _mm_max_ps(v, _mm_movehl_ps(v, v));
        return _mm_cvtss_f32(_mm_max_ss(pairs, _mm_shuffle_ps(pairs, pairs, 1)));
    }

    __m128 mOrigin[3], mInverse[3], mNear, mFar;
};

// Calls visit(leaf) for the leaves that the rays reach, the nearest first, until it answers true.
template <class Rays, class Visit>
inline bool walkTree(RayQueryRef root, const Rays& rays, Visit&& visit) {
    struct Waiting {
        RayQueryRef mRef;
        float mfDistance;
    };
    // Three children wait at each level; leaves that were spread over nodes add a few levels.
    Waiting stack[3 * (RayQueryTree::kMaxBuildDepth + 16)];
    Waiting* top = stack;

    if (root.isNull()) return false;
    RayQueryRef current = root;
    for (;;) {
        while (!current.isLeaf()) {
            const RayQueryNode& node = current.node();
            float distances[4];
            unsigned reached = rays.reach(node, distances);
            if (!reached) break;

            int child = __builtin_ctz(reached);
            reached &= reached - 1;
            if (!reached) {
                current = node.mChildren[child];
                continue;
            }
            // The farther children wait, the farthest at the bottom.
            Waiting* bottom = top;
            *top++ = {node.mChildren[child], distances[child]};
            node.mChildren[child].prefetch();
            do {
                child = __builtin_ctz(reached);
                reached &= reached - 1;
                Waiting* place = top++;
                for (; place != bottom && place[-1].mfDistance < distances[child]; --place)
                    *place = place[-1];
                *place = {node.mChildren[child], distances[child]};
                node.mChildren[child].prefetch();
            } while (reached);
            current = (--top)->mRef;
        }
        if (current.isLeaf() && visit(current)) return true;

        do {
            if (top == stack) return false;
            --top;
        } while (top->mfDistance > rays.getFar());
        current = top->mRef;
    }
}

// Where a ray leaves a box; negative when the box lies behind it.
inline float exitDistance(const BBox& box, const Ray& ray) {
    float exit = kBigValuef;
    for (int i = 0; i < 3; ++i) {
        const float end = ray.mDirection[i] < 0 ? box.mvMin[i] : box.mvMax[i];
        exit = std::min(exit, (end - ray.mOrigin[i]) * ray.mInverseDirection[i]);
    }
    return exit;
}

// The nearest triangle in the ray's interval goes to ray->mpHit, and the far end moves to it.
// Without a hit the far end is where the ray leaves the tree's box. A ray that runs away from the
// box stays as it is.
template <CULLING kCulling>
inline void traceTreeClosest(const RayQueryTree& tree, Ray* ray) {
    const float exit = exitDistance(tree.getBounds(), *ray);
    if (exit < 0) return;
    ray->mfTMax = std::min(ray->mfTMax, exit * kFarRounding);

    const FaceVisibility visibility = FaceVisibility::forRay(*ray);
    const RayLines<float> line(*ray);
    RayInTree inTree(*ray);
    walkTree(tree.getRoot(), inTree, [&](RayQueryRef leaf) {
        for (const TriangleBlock& triangle : leaf) {
            if (!visibility.sees(triangle.mFlags) || triangle.mpTriangle == ray->mpSkip) continue;
            if (intersectTriangle<kCulling>(triangle, line, ray)) inTree.setFar(ray->mfTMax);
        }
        return false;
    });
}

// Any triangle in the ray's interval, or null. The ray isn't changed.
template <CULLING kCulling>
inline const Triangle* traceTreeAny(const RayQueryTree& tree, const Ray& ray) {
    const FaceVisibility visibility = FaceVisibility::forRay(ray);
    const RayLines<float> line(ray);
    const Triangle* blocker = nullptr;
    walkTree(tree.getRoot(), RayInTree(ray), [&](RayQueryRef leaf) {
        for (const TriangleBlock& triangle : leaf) {
            if (!visibility.sees(triangle.mFlags) || triangle.mpTriangle == ray.mpSkip) continue;
            if (!intersectTriangleLines<kCulling>(triangle, line, ray.mfTMin, ray.mfTMax, 0).mnMask)
                continue;
            blocker = triangle.mpTriangle;
            return true;
        }
        return false;
    });
    return blocker;
}

// The nearest triangle of each ray between its minimum and its maximum distance. The caller clears
// mnHitMask and mpHit, and leaves no direction with a zero. A hit lies strictly inside the
// interval; it may lie beside its triangle by a hair, so that no gap shows between neighbours.
// Without a hit mClosestDistance is where the ray leaves the tree's box, if it meets that.
template <CULLING kCulling>
inline void traceTreePacket4(const RayQueryTree& tree, RayPacket4* packet) {
    const BBox& box = tree.getBounds();
    packet->mEntryDistance = packet->mMinDistance;
    packet->mClosestDistance = packet->mMaxDistance;
    for (int i = 0; i < 3; ++i) {
        const float4& inverse = packet->mInverseDirection[i];
        const float4 lower = (float4(box.mvMin[i]) - packet->mOrigin[i]) * inverse;
        const float4 upper = (float4(box.mvMax[i]) - packet->mOrigin[i]) * inverse;
        packet->mEntryDistance = Max(packet->mEntryDistance, Min(lower, upper));
        packet->mClosestDistance = Min(packet->mClosestDistance, Max(lower, upper));
    }
    packet->mnActiveMask = maskLessEqual(packet->mEntryDistance, packet->mClosestDistance);
    if (!packet->mnActiveMask) return;

    constexpr float kTolerance = 0.0002f;
    const RayLines<float4> lines(*packet);
    PacketInTree inTree(*packet);
    walkTree(tree.getRoot(), inTree, [&](RayQueryRef leaf) {
        for (const TriangleBlock& triangle : leaf) {
            if (triangle.mFlags & FACE_HIDDEN) continue;
            const TriangleHit<float4> hit = intersectTriangleLines<kCulling>(
                triangle, lines, packet->mEntryDistance, packet->mClosestDistance, kTolerance);
            if (!hit.mnMask) continue;
            for (int i = 0; i < 4; ++i) {
                if (!(hit.mnMask >> i & 1)) continue;
                packet->mClosestDistance[i] = hit.mDistance[i];
                packet->mBarycentricU[i] = hit.mU[i] * triangle.mfInvArea;
                packet->mBarycentricV[i] = hit.mV[i] * triangle.mfInvArea;
                packet->mpHit[i] = triangle.mpTriangle;
            }
            packet->mnHitMask |= hit.mnMask;
            inTree.setFar(packet->mClosestDistance);
        }
        return false;
    });
}

} // namespace ZYN
