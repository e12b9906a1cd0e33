#include "zyn/renderers/tiles/TracePacket.h"

#include <algorithm>

#include "zyn/primitives/PrimitiveSet.h"
#include "zyn/ray/ShadeHit.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/rayquery/Clipper.h"
#include "zyn/rayquery/GroundPlane.h"
#include "zyn/rayquery/TreeWalk.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

constexpr float kFarthestClosest = 1e14f; // of a ray that meets nothing at all
constexpr float kFarthestPrimitive = 1e12f;
constexpr float kSmallestDirection = 1e-16f;
constexpr float kCameraRayStart = 1e-9f;
constexpr float kOutside = 1; // the index of refraction around every camera

const float4 kMissingHit(1, 0, 0, 1);

void forgetHits(RayPacket4* packet) {
    packet->mClosestDistance = float4(kFarthestClosest);
    packet->mBarycentricU = packet->mBarycentricV = float4(0.0f);
    packet->mnActiveMask = 0;
    std::fill_n(packet->mpHit, 4, nullptr);
}

// Removes zeros from the directions, and computes their reciprocals and the interval that a clipper
// leaves.
void prepareRays(const RenderContext& context, RayPacket4* packet) {
    const __m128 smallest = _mm_set1_ps(kSmallestDirection);
    const __m128 sign = _mm_set1_ps(-0.0f);
    for (int axis = 0; axis < 3; ++axis) {
        const __m128 d = packet->mDirection[axis];
        const __m128 tiny = _mm_cmplt_ps(_mm_andnot_ps(sign, d), smallest);
        const __m128 negative = _mm_and_ps(_mm_cmplt_ps(d, _mm_setzero_ps()), sign);
        packet->mDirection[axis] =
            _mm_or_ps(_mm_and_ps(tiny, _mm_or_ps(smallest, negative)), _mm_andnot_ps(tiny, d));
        packet->mInverseDirection[axis] = reciprocal(packet->mDirection[axis]);
    }
    packet->mMinDistance = float4(0.0f);
    packet->mMaxDistance = float4(kBigValuef);
    if (context.mpClipper) context.mpClipper->clipRayPacket4(packet);
}

Ray makeRay(const RayPacket4& packet, int lane) {
    Ray ray(packet.origin(lane), packet.direction(lane));
    ray.mFilmPosition = {packet.mFilmX[lane], packet.mFilmY[lane], 0, 0};
    ray.mnViewCount = packet.mnViewCount;
    ray.mnView = packet.mnViews[lane];
    ray.mfDispersionSample = packet.mSampleValues[lane];
    ray.mnLane = packet.pixelOf(lane);
    ray.mnPass = packet.sampleOf(lane);
    ray.mnPixelX = packet.mnBlockX;
    ray.mnPixelY = packet.mnBlockY;
    ray.mfTMin = kCameraRayStart;
    ray.mfTMax = packet.mClosestDistance[lane];
    ray.mfFootprintBase = packet.mFootprintBase[lane];
    ray.mfFootprintSpread = packet.mFootprintSpread[lane];
    return ray;
}

void shadeHit(RenderContext& context, const Primitive* hit, Ray* ray) {
    if (!hit) {
        ray->mShaded.setFromRGBA(kMissingHit);
        return;
    }
    for (const TransformedGeometry* mesh : context.mVolumes)
        if (mesh->isAround(ray->mOrigin)) ray->mContaining.insert(mesh);
    context.mIORList.resetTo(kOutside);
    ray->mpHit = hit;
    ShadeHitPrimitive(*hit, *ray, context);
}

} // namespace

void tracePrimitivesPacket4(const RenderContext& context, RayPacket4* packet) {
    const PrimitiveSet* const primitives = context.mpPrimitives;
    if (!primitives || primitives->isEmpty()) return;
    for (int i = 0; i < 4; ++i) {
        Ray ray(packet->origin(i), packet->direction(i));
        ray.mfTMin = packet->mMinDistance[i];
        ray.mfTMax = std::min(packet->mMaxDistance[i],
                              packet->mpHit[i] ? packet->mClosestDistance[i] : kFarthestPrimitive);
        const Primitive* const hit = primitives->traceClosest(&ray, context.mSettings.mbUseStack);
        if (!hit) continue;
        packet->mEntryDistance[i] = ray.mfTMin;
        packet->mClosestDistance[i] = ray.mfTMax;
        packet->mnActiveMask |= 1 << i;
        packet->mnHitMask |= 1 << i;
        packet->mpHit[i] = hit;
    }
}

// What isn't in the tree of triangles.
static void traceOthersPacket4(const RenderContext& context, RayPacket4* packet) {
    if (context.mpGround)
        context.mpGround->meet(packet, kCameraRayStart, context.mbBackfaceCulling);
    tracePrimitivesPacket4(context, packet);
}

void traceClosestPacket4(const RenderContext& context, RayPacket4* packet) {
    forgetHits(packet);
    if (const RayQueryTree* tree = context.mpRayQuery)
        context.mbBackfaceCulling    ? traceTreePacket4<CULL_BACK>(*tree, packet)
        : context.mbHasOneSidedFaces ? traceTreePacket4<CULL_ONE_SIDED>(*tree, packet)
                                     : traceTreePacket4<CULL_NONE>(*tree, packet);
    traceOthersPacket4(context, packet);
}

void traceClosestPacket4WithSignMask(const RenderContext& context, RayPacket4* packet,
                                     int32_t nRaySignMask) {
    forgetHits(packet);
    if (const RayQueryTree* tree = context.mpRayQuery)
        context.mbBackfaceCulling
            ? traceTreePacket4WithSignMask<CULL_BACK>(*tree, packet, nRaySignMask)
        : context.mbHasOneSidedFaces
            ? traceTreePacket4WithSignMask<CULL_ONE_SIDED>(*tree, packet, nRaySignMask)
            : traceTreePacket4WithSignMask<CULL_NONE>(*tree, packet, nRaySignMask);
    traceOthersPacket4(context, packet);
}

void traceAndShadePacket(RenderContext& context, RayPacket4* packet) {
    context.mStats[STAT_CAMERA_RAYS] += 4;
    packet->mnHitMask = 0;
    prepareRays(context, packet);
    traceClosestPacket4(context, packet);
    for (int lane = 0; lane < 4; ++lane) {
        Ray ray = makeRay(*packet, lane);
        if (packet->mnHitMask >> lane & 1) {
            ray.mBarycentric.y = packet->mBarycentricU[lane];
            ray.mBarycentric.z = packet->mBarycentricV[lane];
            shadeHit(context, packet->mpHit[lane], &ray);
        } else {
            context.shadeSky(&ray, context.skyOf(ray));
        }
        packet->mResults[lane] = ray.mShaded;
    }
}

} // namespace ZYN
