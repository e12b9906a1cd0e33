// What rays ask the tree over a scene's triangles: the nearest hit, any hit, and the nearest hits
// of four camera rays at once.
#pragma once

#include "zyn/rayquery/RayQueryTree.h"

namespace ZYN {

// True where the processor has AVX2, which makes the walks of single rays faster. Tests turn it
// off.
extern bool gWalkWithAvx2;

// The nearest triangle in the ray's interval goes to ray->mpHit, and the far end moves to it.
// Without a hit the far end is where the ray leaves the tree's box. A ray that runs away from the
// box stays as it is.
template <CULLING kCulling>
void traceTreeClosest(const RayQueryTree& tree, Ray* ray);

// Any triangle in the ray's interval, or null. The ray isn't changed.
template <CULLING kCulling>
const Triangle* traceTreeAny(const RayQueryTree& tree, const Ray& ray);

// The nearest triangle of each ray between its minimum and its maximum distance. The caller clears
// mnHitMask and mpHit, and leaves no direction with a zero. A hit may lie beside its triangle by a
// hair, so that no gap shows between neighbours.
// Without a hit mClosestDistance is where the ray leaves the tree's box, if it meets that.
template <CULLING kCulling>
void traceTreePacket4(const RayQueryTree& tree, RayPacket4* packet);

// The same for a caller who knows which signs the four directions share. Frustum::INCOHERENT is
// reported, and the rays are traced all the same.
template <CULLING kCulling>
void traceTreePacket4WithSignMask(const RayQueryTree& tree, RayPacket4* packet,
                                  int32_t nRaySignMask);

// The walk alone: the caller has set mEntryDistance, mClosestDistance and mnActiveMask. It doesn't
// go anywhere for the sake of a ray that isn't active, but may hit something for it on the way.
template <CULLING kCulling>
void traversePacket4(const RayQueryTree& tree, RayPacket4* packet);

} // namespace ZYN
