// Queries on the tree over a scene's triangles: the nearest hit, any hit, and the nearest hits of
// four camera rays.
#pragma once

#include "zyn/rayquery/RayQueryTree.h"

namespace ZYN {

// Whether to use AVX2, which makes single rays faster. Set if the processor has it; tests turn it
// off.
extern bool gWalkWithAvx2;

// The nearest triangle in the ray's interval becomes ray->mpHit, and the far end moves to it.
// Without a hit the far end is where the ray leaves the tree's box. A ray that points away from the
// box is unchanged.
template <CULLING kCulling>
void traceTreeClosest(const RayQueryTree& tree, Ray* ray);

// Any triangle in the ray's interval, or null. Doesn't change the ray.
template <CULLING kCulling>
const Triangle* traceTreeAny(const RayQueryTree& tree, const Ray& ray);

// The nearest triangle of each ray between its minimum and maximum distance. First clear mnHitMask
// and mpHit, and replace zeros in the directions. A hit may be slightly beside its triangle, so
// that there are no gaps between neighbours.
// Without a hit mClosestDistance is where the ray leaves the tree's box, if it reaches that.
template <CULLING kCulling>
void traceTreePacket4(const RayQueryTree& tree, RayPacket4* packet);

// The same if the common signs of the four directions are known. Frustum::INCOHERENT is reported,
// but the rays are traced anyway.
template <CULLING kCulling>
void traceTreePacket4WithSignMask(const RayQueryTree& tree, RayPacket4* packet,
                                  int32_t nRaySignMask);

// Only the traversal: mEntryDistance, mClosestDistance and mnActiveMask must be set. Inactive rays
// don't influence the path, but may get hits on the way.
template <CULLING kCulling>
void traversePacket4(const RayQueryTree& tree, RayPacket4* packet);

} // namespace ZYN
