#include "zyn/primitives/PrimitiveSet.h"

#include <algorithm>

#include "zyn/core/Trace.h"
#include "zyn/ray/Ray.h"

namespace ZYN {

// Rays end here at the latest.
static constexpr float kFarthest = 1e12f;

const Primitive* PrimitiveSet::trace(HIT wanted, bool recurse, Ray* ray) const {
    if (!mTree.isBuilt()) return nullptr;

    // Distances are the same in both spaces, since they are measured in lengths of the direction.
    Ray local;
    local.mOrigin = TransformPoint(mInverse, ray->mOrigin);
    local.mDirection = TransformDirection(mInverse, ray->mDirection);
    if (!isFinite4(local.mOrigin) || !isFinite4(local.mDirection)) return nullptr;
    local.mfTMin = ray->mfTMin;
    local.mfTMax = std::min(ray->mfTMax, kFarthest);
    local.mnFlags = ray->mnFlags;
    local.mpSkip = ray->mpSkip;

    bool entered;
    const Primitive* hit = recurse ? mTree.traceRecursively(wanted, mPrimitives, &local, &entered)
                                   : mTree.trace(wanted, mPrimitives, &local, &entered);
    if (hit || (entered && wanted == HIT::CLOSEST)) ray->mfTMax = local.mfTMax;
    return hit;
}

const Primitive* PrimitiveSet::traceClosest(Ray* ray, bool recurse) const {
    ZYN_QEL_ASSERT(mTree.isBuilt(), "The primitives have no tree");
    return trace(HIT::CLOSEST, recurse, ray);
}

const Primitive* PrimitiveSet::traceAny(Ray* ray, bool recurse) const {
    return trace(HIT::ANY, recurse, ray);
}

} // namespace ZYN
