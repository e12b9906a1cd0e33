// Which surface a ray meets: triangles first, then the analytic primitives.
#include <algorithm>
#include <cfloat>
#include <cmath>

#include "zyn/primitives/PrimitiveSet.h"
#include "zyn/rayquery/TreeWalk.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

// Where the interval ends for what comes after the triangles, when none was hit.
constexpr float kNothingHit = 1e12f;

} // namespace

// Far from the origin of the world, neighbouring points lie farther apart than the scene's epsilon.
float RenderContext::getRayStart(const float4& origin) const {
    constexpr float kRounding = 4 * FLT_EPSILON;
    const float farthest =
        std::max({std::fabs(origin.x), std::fabs(origin.y), std::fabs(origin.z)});
    return std::max(mfEpsilon, farthest * kRounding);
}

void RenderContext::traceClosest(Ray* ray) const {
    ++mStats[STAT_FURTHER_RAYS];
    if (mpRayQuery && mbBackfaceCulling) traceTreeClosest<CULL_BACK>(*mpRayQuery, ray);
    if (mpRayQuery && !mbBackfaceCulling) traceTreeClosest<CULL_NONE>(*mpRayQuery, ray);

    ray->mfTMin = 0;
    if (!ray->mpHit) ray->mfTMax = kNothingHit;
    if (!mpPrimitives || mpPrimitives->isEmpty()) return;
    const Primitive* nearer = mpPrimitives->traceClosest(ray, mSettings.mbUseStack);
    if (nearer) ray->mpHit = nearer;
}

const Primitive* RenderContext::traceAny(Ray* ray) const {
    ++mStats[STAT_BLOCKED_TESTS];
    const Primitive* blocker = nullptr;
    if (mpRayQuery)
        // Seen from a surface towards a light, culling leaves out the sides that face the surface.
        blocker = mbBackfaceCulling ? traceTreeAny<CULL_FRONT>(*mpRayQuery, *ray)
                                    : traceTreeAny<CULL_NONE>(*mpRayQuery, *ray);

    ray->mfTMin = 0;
    ray->mfTMax = kNothingHit;
    if (blocker || !mpPrimitives || mpPrimitives->isEmpty()) return blocker;
    return mpPrimitives->traceAny(ray, mSettings.mbUseStack);
}

} // namespace ZYN
