/*
 * Intersects rays with the ground triangles and lets a ground hit replace what the ray had found
 * before, unless that surface covers the ground. A single ray is tested against the triangles of a
 * block together; a packet is tested with its rays together against one triangle after another.
 * Each accepted hit becomes the one that the next ground triangle is compared with.
 */
#include "zyn/rayquery/GroundPlane.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace ZYN {
namespace {

// Whether a surface at the distance `other` lies above the ground, or in its plane but for
// rounding. Measured as a height: a flat ray takes a long way to rise.
bool covers(const Triangle& ground, const float4& origin, const float4& direction, float distance,
            float other) {
    if (other <= distance) return true;
    // About 1.9e-6. With coordinates around 1000 the allowance is a height of 0.0019, so a surface
    // 0.1 farther along a ray that sinks by 0.01 per unit, 0.001 in height, still covers the
    // ground.
    constexpr float kRounding = 16 * FLT_EPSILON;
    const float4& a = *ground.mpVertices[0];
    const float4 normal = normalize(Cross(*ground.mpVertices[1] - a, *ground.mpVertices[2] - a));
    const float4 way = direction * distance, place = origin + way;
    const float farthest =
        std::max({std::fabs(place.x), std::fabs(place.y), std::fabs(place.z), length(way)});
    return (other - distance) * std::fabs(Dot3(direction, normal)) <= farthest * kRounding;
}

} // namespace

void GroundPlane::add(const Triangle* triangles, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        // Each call starts a new block, so the last block of the call before may stay partly
        // filled. Places are filled from the front, and the packet's loop relies on that when it
        // stops at the first empty one.
        const int place = i % TriangleBlock::kSize;
        if (place == 0) mBlocks.emplace_back();
        mBlocks.back().set(place, triangles[i]);
    }
}

void GroundPlane::meet(Ray* ray, float start, bool cull) const {
    const RayLine line(*ray);
    for (const TriangleBlock& block : mBlocks) {
        // The search goes beyond mfTMax, because that may be the end of a clipped interval and not
        // a surface. Whether a hit counts is decided by covers(), and only if the ray has a hit at
        // all.
        const __m128 from = _mm_set1_ps(start), to = _mm_set1_ps(kBigValuef);
        const TriangleHits hits = cull ? intersectTriangles<CULL_BACK>(block, line, from, to)
                                       : intersectTriangles<CULL_NONE>(block, line, from, to);
        const float4 distances = hits.mDistance, us = hits.mU, vs = hits.mV;
        for (unsigned mask = hits.mnMask; mask; mask &= mask - 1) {
            const int place = __builtin_ctz(mask);
            const Triangle* ground = block.getTriangle(place);
            if (ground == ray->mpSkip ||
                (ray->mpHit &&
                 covers(*ground, ray->mOrigin, ray->mDirection, distances[place], ray->mfTMax)))
                continue;
            ray->mfTMax = distances[place];
            // The division by the area turns the scaled u and v of the intersection into
            // barycentric coordinates.
            ray->mBarycentric.y = us[place] / block.mArea[place];
            ray->mBarycentric.z = vs[place] / block.mArea[place];
            ray->mpHit = ground;
        }
    }
}

void GroundPlane::meet(RayPacket4* packet, float start, bool cull) const {
    for (const TriangleBlock& block : mBlocks) {
        for (int place = 0; place < TriangleBlock::kSize && block.getTriangle(place); ++place) {
            // Here `place` picks the triangle, and the lanes of the result are the packet's rays.
            const PacketLines lines{*packet, place};
            const __m128 from = _mm_set1_ps(start), to = _mm_set1_ps(kBigValuef);
            const TriangleHits hits = cull ? intersectTriangles<CULL_BACK>(block, lines, from, to)
                                           : intersectTriangles<CULL_NONE>(block, lines, from, to);
            const float4 distances = hits.mDistance, us = hits.mU, vs = hits.mV;
            const Triangle* ground = block.getTriangle(place);
            for (unsigned mask = hits.mnMask; mask; mask &= mask - 1) {
                const int ray = __builtin_ctz(mask);
                if (packet->mpHit[ray] &&
                    covers(*ground, packet->origin(ray), packet->direction(ray), distances[ray],
                           packet->mClosestDistance[ray]))
                    continue;
                packet->mClosestDistance[ray] = distances[ray];
                packet->mBarycentricU[ray] = us[ray] / block.mArea[place];
                packet->mBarycentricV[ray] = vs[ray] / block.mArea[place];
                packet->mpHit[ray] = ground;
                // A ray that had found nothing may have its bits clear, so both masks are set
                // along with the hit.
                packet->mnActiveMask |= 1 << ray;
                packet->mnHitMask |= 1 << ray;
            }
        }
    }
}

} // namespace ZYN
