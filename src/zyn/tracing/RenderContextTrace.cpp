// Which surface a ray meets: triangles first, then the analytic primitives.
#include <algorithm>
#include <cfloat>
#include <cmath>

#include "zyn/primitives/PrimitiveSet.h"
#include "zyn/rayquery/Clipper.h"
#include "zyn/rayquery/GroundPlane.h"
#include "zyn/rayquery/TreeWalk.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

// Where the interval ends when nothing was hit.
constexpr float kNothingHit = 1e12f;

} // namespace

// Far from the origin of the world, neighbouring points lie farther apart than the scene's epsilon.
float RenderContext::getRayStart(const float4& origin) const {
    constexpr float kRounding = 4 * FLT_EPSILON;
    const float farthest =
        std::max({std::fabs(origin.x), std::fabs(origin.y), std::fabs(origin.z)});
    return std::max(mfEpsilon, farthest * kRounding);
}

void RenderContext::clip(Ray* ray) const {
    if (!mpClipper) return;
    const bool isView = ray->getKind() == RAY_SEES && !ray->mnInGround &&
                        ray->getCounter(COUNT_REFLECTION) == 0 &&
                        ray->getCounter(COUNT_DIFFUSE) == 0;
    if (isView || !mbClipsOnlyView) mpClipper->clipRay(ray);
}

bool RenderContext::isLampThere(const float4& place) const {
    return !mpClipper || mbClipsOnlyView || mpClipper->isInside(place);
}

void RenderContext::traceClosest(Ray* ray) const {
    ++mStats[STAT_FURTHER_RAYS];
    const float end = ray->mfTMax;
    // In a body the far walls bend the ray too, and a surface throws its shadow to either side.
    const bool mayPass = mIORList.size() <= 1 && ray->getKind() != RAY_SHADOW;
    const bool culls = mbBackfaceCulling && mayPass;
    if (mpRayQuery && culls)
        traceTreeClosest<CULL_BACK>(*mpRayQuery, ray);
    else if (mpRayQuery && mbHasOneSidedFaces && mayPass)
        traceTreeClosest<CULL_ONE_SIDED>(*mpRayQuery, ray);
    else if (mpRayQuery)
        traceTreeClosest<CULL_NONE>(*mpRayQuery, ray);
    if (mpGround && ray->getKind() == RAY_SEES)
        mpGround->meet(ray, getRayStart(ray->mOrigin), culls);

    // The ground mirrors surfaces, but neither lines nor dots.
    if (mpPrimitives && !mpPrimitives->isEmpty() && !ray->mnInGround) {
        const float reached = ray->mfTMax; // the ground isn't clipped
        ray->mfTMax = ray->mpHit ? std::min(reached, end) : end;
        const Primitive* nearer = mpPrimitives->traceClosest(ray, mSettings.mbUseStack);
        if (nearer)
            ray->mpHit = nearer;
        else
            ray->mfTMax = reached;
    }
    ray->mfTMin = 0;
    if (!ray->mpHit) ray->mfTMax = kNothingHit;
}

const Primitive* RenderContext::traceAny(Ray* ray) const {
    ++mStats[STAT_BLOCKED_TESTS];
    const Primitive* blocker = nullptr;
    if (mpRayQuery)
        // Seen from a surface towards a light, culling leaves out the sides that face the surface.
        blocker = mbBackfaceCulling ? traceTreeAny<CULL_FRONT>(*mpRayQuery, *ray)
                                    : traceTreeAny<CULL_NONE>(*mpRayQuery, *ray);

    if (!blocker && mpPrimitives && !mpPrimitives->isEmpty())
        blocker = mpPrimitives->traceAny(ray, mSettings.mbUseStack);
    ray->mfTMin = 0;
    ray->mfTMax = kNothingHit;
    return blocker;
}

} // namespace ZYN
