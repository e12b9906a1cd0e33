// The ray/triangle test: one ray against four triangles, or four rays against one.
//
// A triangle is projected along the axis on which its normal is longest, and scaled so that a
// single division gives the ray's distance. The weights of its vertices add up to a number of its
// own in place of 1, and are compared with that instead of being divided.
#pragma once

#include <cfloat>
#include <utility>

#include "zyn/geometry/Triangle.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/RayPacket4.h"

namespace ZYN {

// The side of a triangle that rays pass through. Vertices are counter-clockwise on the front side,
// unless the mesh is mirrored. CULL_ONE_SIDED is CULL_BACK for faces with FACE_ONE_SIDED only.
enum CULLING { CULL_NONE, CULL_BACK, CULL_FRONT, CULL_ONE_SIDED };

// The axes after the projection axis.
constexpr int32_t TRI_INTERSECT_TABLE[5] = {0, 1, 2, 0, 1};

// Up to four triangles as the test reads them, side by side. No ray hits an empty place. After it
// there may be more triangles: those that leave the scene are taken out singly.
// Components refer to the triangle's own frame: U and V across its axis, K along it.
struct alignas(64) TriangleBlock {
    static constexpr int kSize = 4;
    static constexpr uint32_t countFor(uint32_t triangles) {
        return (triangles + kSize - 1) / kSize;
    }

    float4 mNormalU = {}, mNormalV = {};                // the normal, divided by its component K
    float4 mVertexU = {}, mVertexV = {}, mVertexK = {}; // the first vertex
    // Dot products of a point with these give the weights of the second and third vertex. They are
    // the edges, scaled so that their largest component lies between 1 and 2.
    float4 mSecondU = {}, mSecondV = {};
    float4 mThirdU = {}, mThirdV = {};
    float4 mArea = float4(-1.0f); // the sum of all three weights

    // A 64-bit word for each triangle, with its lower half in the first row: two bits for the axis,
    // the sign of the normal's K, four FACE_FLAGs, and the address, which has 57 bits at most.
    // FACE_ONE_SIDED has the place of FACE_RECEIVES_SHADOWS, which matters to no ray.
    uint32_t mnWords[2][kSize] = {};
    static constexpr uint32_t kAxisMask = 3;
    static constexpr int kSignBit = 2, kFlagShift = 3, kAddressShift = 7;

    void set(int place, const Triangle& triangle);
    void clear(int place) {
        mArea[place] = -1;
        mnWords[0][place] = mnWords[1][place] = 0;
    }

    int getAxis(int place) const { return mnWords[0][place] & kAxisMask; }
    uint32_t getFlags(int place) const { return mnWords[0][place] >> kFlagShift & 15; }
    const Triangle* getTriangle(int place) const {
        const uint64_t word = uint64_t(mnWords[1][place]) << 32 | mnWords[0][place];
        return reinterpret_cast<const Triangle*>(word >> kAddressShift);
    }
    // The axes, in the two lowest bits of each lane; the other bits vary.
    __m128i getAxes() const { return _mm_load_si128(reinterpret_cast<const __m128i*>(mnWords[0])); }
    // All bits of each lane whose face can be seen from both sides.
    __m128 getTwoSided() const {
        const __m128i flags = _mm_set1_epi32(FACE_RECEIVES_SHADOWS << kFlagShift);
        return _mm_castsi128_ps(
            _mm_cmpeq_epi32(_mm_and_si128(getAxes(), flags), _mm_setzero_si128()));
    }
    // The signs as sign bits of floats; all other bits are 0.
    __m128 getSigns() const {
        const __m128i signs = _mm_slli_epi32(getAxes(), 31 - kSignBit);
        return _mm_and_ps(_mm_castsi128_ps(signs), _mm_set1_ps(-0.0f));
    }
};
static_assert(sizeof(TriangleBlock) == 192);

// The faces that a kind of ray can hit: their flags, after inverting the wanted ones, have none of
// the tested bits.
struct FaceVisibility {
    uint32_t mnWanted;
    uint32_t mnTested;

    static FaceVisibility forRay(const Ray& ray) {
        if (ray.getKind() == RAY_SHADOW) return {FACE_CASTS_SHADOWS, FACE_CASTS_SHADOWS};
        // A panel may light a room without being visible.
        if (ray.getKind() == RAY_EMISSION) return {0, 0};
        return {0, FACE_HIDDEN};
    }
    bool sees(uint32_t flags) const { return ((flags ^ mnWanted) & mnTested) == 0; }
};

// The lines of four rays, in the frames of the triangles that they are tested against. The kernels
// use __m128 registers, since the compiler keeps float4 in memory.
struct TurnedLines {
    __m128 mOriginU, mOriginV, mOriginK, mDirectionU, mDirectionV, mDirectionK;
};

// One ray against all triangles of a block.
class RayLine {
public:
    static constexpr bool kIsPacket = false;

    explicit RayLine(const Ray& ray) {
        for (int i = 0; i < 3; ++i) {
            mOrigin[i] = _mm_set1_ps(ray.mOrigin[i]);
            mDirection[i] = _mm_set1_ps(ray.mDirection[i]);
        }
    }
    TurnedLines turnTo(const TriangleBlock& block) const {
        const __m128i axes =
            _mm_and_si128(block.getAxes(), _mm_set1_epi32(TriangleBlock::kAxisMask));
        const __m128 isX = _mm_castsi128_ps(_mm_cmpeq_epi32(axes, _mm_setzero_si128()));
        const __m128 isY = _mm_castsi128_ps(_mm_cmpeq_epi32(axes, _mm_set1_epi32(1)));
        const auto pick = [&](__m128 x, __m128 y, __m128 z) {
            const __m128 yz = _mm_or_ps(_mm_and_ps(isY, y), _mm_andnot_ps(isY, z));
            return _mm_or_ps(_mm_and_ps(isX, x), _mm_andnot_ps(isX, yz));
        };
        const __m128 *o = mOrigin, *d = mDirection;
        return {pick(o[1], o[2], o[0]), pick(o[2], o[0], o[1]), pick(o[0], o[1], o[2]),
                pick(d[1], d[2], d[0]), pick(d[2], d[0], d[1]), pick(d[0], d[1], d[2])};
    }
    __m128 operator()(const float4& row) const { return row; }
    __m128 signs(const TriangleBlock& block) const { return block.getSigns(); }

private:
    __m128 mOrigin[3], mDirection[3];
};

// The sum of the components' sizes.
inline __m128 sizeOf(__m128 u, __m128 v, __m128 k) {
    const __m128 sign = _mm_set1_ps(-0.0f);
    return _mm_add_ps(_mm_add_ps(_mm_andnot_ps(sign, u), _mm_andnot_ps(sign, v)),
                      _mm_andnot_ps(sign, k));
}

// Four rays against one triangle of a block.
struct PacketLines {
    static constexpr bool kIsPacket = true;

    const RayPacket4& mPacket;
    int mnPlace = 0;
    // By how much it may miss an edge, for each unit of the way to a vertex.
    const __m128 mRounding =
        _mm_mul_ps(sizeOf(mPacket.mDirection[0], mPacket.mDirection[1], mPacket.mDirection[2]),
                   _mm_set1_ps(FLT_EPSILON));

    TurnedLines turnTo(const TriangleBlock& block) const {
        const int k = block.getAxis(mnPlace);
        const int u = TRI_INTERSECT_TABLE[k + 1], v = TRI_INTERSECT_TABLE[k + 2];
        return {mPacket.mOrigin[u],    mPacket.mOrigin[v],    mPacket.mOrigin[k],
                mPacket.mDirection[u], mPacket.mDirection[v], mPacket.mDirection[k]};
    }
    __m128 operator()(const float4& row) const { return _mm_load1_ps(&row[mnPlace]); }
    __m128 signs(const TriangleBlock& block) const {
        const float4 signs = block.getSigns();
        return _mm_set1_ps(signs[mnPlace]);
    }
};

struct TriangleHits {
    __m128 mInside; // all bits of each lane with a hit
    int mnMask;     // the same with one bit each
    __m128 mDistance;
    __m128 mU, mV; // the weights of the second and the third vertex
};

// The test itself. All edges count as inside. Distances are limited to tNear to tFar; for packets
// these don't count.
// Packets make the image, where gaps between neighbours would show. So they also hit what lies
// beside an edge by no more than rounding. A wider border would stick out of a wall wherever the
// side of another one ends in it, as dark dots.
template <CULLING kCulling, class Lines>
inline TriangleHits intersectTriangles(const TriangleBlock& block, const Lines& lines, __m128 tNear,
                                       __m128 tFar) {
    const TurnedLines line = lines.turnTo(block);
    const __m128 normalU = lines(block.mNormalU), normalV = lines(block.mNormalV);
    const __m128 offsetU = _mm_sub_ps(lines(block.mVertexU), line.mOriginU);
    const __m128 offsetV = _mm_sub_ps(lines(block.mVertexV), line.mOriginV);
    const __m128 offsetK = _mm_sub_ps(lines(block.mVertexK), line.mOriginK);
    const auto sum = [](__m128 a, __m128 b, __m128 c, __m128 d) {
        return _mm_add_ps(_mm_mul_ps(a, b), _mm_mul_ps(c, d));
    };
    const __m128 along =
        _mm_add_ps(sum(normalU, line.mDirectionU, normalV, line.mDirectionV), line.mDirectionK);
    const __m128 distance =
        _mm_div_ps(_mm_add_ps(sum(normalU, offsetU, normalV, offsetV), offsetK), along);
    const __m128 hitU = _mm_sub_ps(_mm_mul_ps(distance, line.mDirectionU), offsetU);
    const __m128 hitV = _mm_sub_ps(_mm_mul_ps(distance, line.mDirectionV), offsetV);

    TriangleHits hits;
    hits.mDistance = distance;
    hits.mU = sum(hitU, lines(block.mSecondU), hitV, lines(block.mSecondV));
    hits.mV = sum(hitU, lines(block.mThirdU), hitV, lines(block.mThirdV));

    __m128 inside = Lines::kIsPacket
                        ? _mm_and_ps(_mm_cmplt_ps(tNear, distance), _mm_cmplt_ps(distance, tFar))
                        : _mm_and_ps(_mm_cmple_ps(tNear, distance), _mm_cmple_ps(distance, tFar));
    // The first vertex comes last: its weight isn't a number when one of the others isn't, and the
    // minimum is its second operand then.
    __m128 least = _mm_min_ps(_mm_min_ps(hits.mU, hits.mV),
                              _mm_sub_ps(lines(block.mArea), _mm_add_ps(hits.mU, hits.mV)));
    if constexpr (Lines::kIsPacket) {
        const __m128 rounding = _mm_mul_ps(sizeOf(offsetU, offsetV, offsetK), lines.mRounding);
        const __m128 steepness = _mm_andnot_ps(_mm_set1_ps(-0.0f), along);
        least = _mm_add_ps(_mm_mul_ps(least, steepness), rounding);
    }
    inside = _mm_and_ps(inside, _mm_cmple_ps(_mm_setzero_ps(), least));
    if constexpr (kCulling != CULL_NONE) {
        const __m128 towards = _mm_xor_ps(along, lines.signs(block));
        __m128 isMet = kCulling == CULL_FRONT ? _mm_cmplt_ps(_mm_setzero_ps(), towards)
                                              : _mm_cmplt_ps(towards, _mm_setzero_ps());
        if constexpr (kCulling == CULL_ONE_SIDED) {
            const float4 twoSided = block.getTwoSided();
            isMet = _mm_or_ps(isMet, lines(twoSided));
        }
        inside = _mm_and_ps(inside, isMet);
    }
    hits.mInside = inside;
    hits.mnMask = _mm_movemask_ps(inside);
    return hits;
}

// The nearest triangle of the block in the ray's interval. A hit becomes the ray's far end, and
// stores the weights and the triangle.
template <CULLING kCulling, class Lines>
inline bool intersectClosest(const TriangleBlock& block, const Lines& line,
                             FaceVisibility visibility, Ray* ray) {
    const TriangleHits hits = intersectTriangles<kCulling>(block, line, _mm_set1_ps(ray->mfTMin),
                                                           _mm_set1_ps(ray->mfTMax));
    if (!hits.mnMask) return false;

    const float4 distances = hits.mDistance, us = hits.mU, vs = hits.mV;
    bool isHit = false;
    for (unsigned mask = hits.mnMask; mask; mask &= mask - 1) {
        const int place = __builtin_ctz(mask);
        if (distances[place] > ray->mfTMax || !visibility.sees(block.getFlags(place)) ||
            block.getTriangle(place) == ray->mpSkip)
            continue;
        ray->mfTMax = distances[place];
        ray->mBarycentric.y = us[place] / block.mArea[place];
        ray->mBarycentric.z = vs[place] / block.mArea[place];
        ray->mpHit = block.getTriangle(place);
        isHit = true;
    }
    return isHit;
}

// The same for a single triangle. Ignores the surface that the ray leaves.
template <CULLING kCulling>
inline bool intersectTriangleSkipping(const Triangle& triangle, Ray* ray) {
    TriangleBlock block;
    block.set(0, triangle);
    return intersectClosest<kCulling>(block, RayLine(*ray), FaceVisibility::forRay(*ray), ray);
}

// And here it isn't.
template <CULLING kCulling>
inline bool intersectTriangle(const Triangle& triangle, Ray* ray) {
    const Primitive* const left = std::exchange(ray->mpSkip, nullptr);
    const bool isHit = intersectTriangleSkipping<kCulling>(triangle, ray);
    ray->mpSkip = left;
    return isHit;
}

// The nearest triangle of a list that isn't in a tree.
template <CULLING kCulling>
inline void intersectTriangleList(const Triangle* const* triangles, uint32_t count, Ray* ray) {
    for (uint32_t i = 0; i < count; ++i)
        intersectTriangleSkipping<kCulling>(*triangles[i], ray);
}

// Any triangle of the block in the ray's interval, or null.
template <CULLING kCulling, class Lines>
inline const Triangle* intersectAny(const TriangleBlock& block, const Lines& line,
                                    FaceVisibility visibility, const Ray& ray) {
    const TriangleHits hits =
        intersectTriangles<kCulling>(block, line, _mm_set1_ps(ray.mfTMin), _mm_set1_ps(ray.mfTMax));
    for (unsigned mask = hits.mnMask; mask; mask &= mask - 1) {
        const int place = __builtin_ctz(mask);
        const Triangle* triangle = block.getTriangle(place);
        if (visibility.sees(block.getFlags(place)) && triangle != ray.mpSkip) return triangle;
    }
    return nullptr;
}

// The nearest triangle of the block for each ray of a packet, between the ray's entry into the
// searched part and its nearest hit so far. Returns whether any ray hits.
template <CULLING kCulling>
inline bool intersectPacket(const TriangleBlock& block, RayPacket4* packet) {
    int anyHit = 0;
    PacketLines lines{*packet};
    for (int& place = lines.mnPlace; place < TriangleBlock::kSize; ++place) {
        if (!block.getTriangle(place) || block.getFlags(place) & FACE_HIDDEN) continue;
        const TriangleHits hits = intersectTriangles<kCulling>(block, lines, packet->mEntryDistance,
                                                               packet->mClosestDistance);
        if (!hits.mnMask) continue;
        anyHit |= hits.mnMask;
        // Whole registers: the next test would have to wait for what is written lane by lane.
        const auto replace = [&](float4* values, __m128 found) {
            *values =
                _mm_or_ps(_mm_and_ps(hits.mInside, found), _mm_andnot_ps(hits.mInside, *values));
        };
        const __m128 area = _mm_set1_ps(block.mArea[place]);
        replace(&packet->mClosestDistance, hits.mDistance);
        replace(&packet->mBarycentricU, _mm_div_ps(hits.mU, area));
        replace(&packet->mBarycentricV, _mm_div_ps(hits.mV, area));
        const Triangle* const triangle = block.getTriangle(place);
        for (int ray = 0; ray < 4; ++ray)
            if (hits.mnMask >> ray & 1) packet->mpHit[ray] = triangle;
    }
    packet->mnHitMask |= anyHit;
    return anyHit != 0;
}

// The same for a single triangle.
template <CULLING kCulling>
inline bool intersectPacket(const Triangle& triangle, RayPacket4* packet) {
    TriangleBlock block;
    block.set(0, triangle);
    return intersectPacket<kCulling>(block, packet);
}

} // namespace ZYN
