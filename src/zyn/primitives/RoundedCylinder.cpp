#include "zyn/primitives/RoundedCylinder.h"

#include <algorithm>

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
    // Only a ray that goes on from a surface can see the inside of a joint.
    if (ray.mpSkip && (mbHasPrevious || mbHasNext)) {
        if (isInsideNeighbour(ray, span.mFirst)) span.mFirst = kInfinity;
        if (isInsideNeighbour(ray, span.mLast)) span.mLast = -kInfinity;
    }
    return AcceptHit(*this, span, cull, &ray);
}

bool RoundedCylinder::isInsideNeighbour(const Ray& ray, double distance) const {
    if (!(ray.mfTMin <= distance && distance < ray.mfTMax)) return false; // no hit anyway
    const float4 point = ray.pointAt(static_cast<float>(distance));
    return (mbHasPrevious && this[-1].contains(point)) || (mbHasNext && this[1].contains(point));
}

bool RoundedCylinder::contains(const float4& point) const {
    constexpr float kWithin = 0.99999f; // a thread's own surface isn't inside it
    const float4 axis = mEnd - mStart;
    const float share = Dot3(point - mStart, axis) / std::max(Dot3(axis, axis), 1e-24f);
    const float4 away = point - (mStart + axis * std::clamp(share, 0.0f, 1.0f));
    return Dot3(away, away) < mfRadius * mfRadius * kWithin;
}

} // namespace ZYN
