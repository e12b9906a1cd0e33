#include "zyn/primitives/RoundedCylinder.h"

#include "zyn/core/Trace.h"
#include "zyn/primitives/RayAtSegment.h"
#include "zyn/primitives/RoundSurface.h"

namespace ZYN {

bool RoundedCylinder::areValid(const PathPoint& start, const PathPoint& end) {
    const bool radiusIsFinite = std::isfinite(start.mfRadius);
    ZYN_QEL_ASSERT(radiusIsFinite, "The tube's radius isn't finite");
    return radiusIsFinite && isFinite4(PositionOf(start)) && isFinite4(PositionOf(end));
}

bool RoundedCylinder::intersect(Ray& ray, bool cull) const {
    if (!IsSeenBy(*this, ray)) return false;
    const RayAtSegment line(ray, mStart, mEnd);
    HitSpan span;
    if (line.hasLength() && !line.isParallel()) {
        const Crossings tube = line.endlessTube(mfRadius);
        if (tube.isMiss()) return false; // the end balls lie inside it
        span.add(line.clip(tube));
    }
    if (mbStartCap) span.add(line.startBall(mfRadius));
    if (mbEndCap) span.add(line.endBall(mfRadius));
    return AcceptHit(span, cull, &ray);
}

} // namespace ZYN
