#include "zyn/primitives/PrimitiveSet.h"

#include <algorithm>

#include "zyn/core/Trace.h"
#include "zyn/ray/Ray.h"

namespace ZYN {

// Rays end here at the latest.
static constexpr float kFarthest = 1e12f;

const Primitive* PrimitiveSet::trace(HIT wanted, WALK walk, Ray* ray) const {
    if (!mTree.isBuilt()) return nullptr;

    // Distances are the same in both spaces, for they count in lengths of the direction.
    Ray local;
    local.mOrigin = transformPoint(ray->mOrigin, mInverse);
    local.mDirection = transformDirection(ray->mDirection, mInverse);
    if (!isFinite4(local.mOrigin) || !isFinite4(local.mDirection)) return nullptr;
    local.mfTMin = ray->mfTMin;
    local.mfTMax = std::min(ray->mfTMax, kFarthest);
    local.mnFlags = ray->mnFlags;
    local.mpSkip = ray->mpSkip;

    bool entered;
    const Primitive* hit = walk == WALK::RECURSION
                               ? mTree.traceRecursively(wanted, mPrimitives, &local, &entered)
                               : mTree.trace(wanted, mPrimitives, &local, &entered);
    if (hit || (entered && wanted == HIT::CLOSEST)) ray->mfTMax = local.mfTMax;
    return hit;
}

const Primitive* PrimitiveSet::traceClosestStack(Ray* ray) const {
    return trace(HIT::CLOSEST, WALK::RECURSION, ray);
}

const Primitive* PrimitiveSet::traceClosestRecursive(Ray* ray) const {
    ZYN_QEL_ASSERT(mTree.isBuilt(), "Bad Rootnode PTR!");
    return trace(HIT::CLOSEST, WALK::ARRAY, ray);
}

const Primitive* PrimitiveSet::traceAnyStack(Ray* ray) const {
    return trace(HIT::ANY, WALK::RECURSION, ray);
}

const Primitive* PrimitiveSet::traceAnyRecursive(Ray* ray) const {
    return trace(HIT::ANY, WALK::ARRAY, ray);
}

} // namespace ZYN
