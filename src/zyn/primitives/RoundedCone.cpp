#include "zyn/primitives/RoundedCone.h"

#include "zyn/core/Trace.h"
#include "zyn/primitives/RayAtSegment.h"
#include "zyn/primitives/RoundSurface.h"

namespace ZYN {
namespace {

// The crossings of the line with the cone's wall between the ends.
//
// The radius is linear in the height, so the equation needs neither an apex nor an angle. Both
// would be useless for a cone that is nearly a tube, whose apex is too far away.
Crossings CrossWall(const RayAtSegment& line, double radius, double growth) {
    // Fractions of the axis: at the origin, and added per t.
    const double share = line.mHeight / line.mLengthSq;
    const double rise = line.mRise / line.mLengthSq;
    const double radiusAtOrigin = radius + growth * share;
    const double radiusRise = growth * rise;

    const double a = line.mDirectionSq - rise * line.mRise - radiusRise * radiusRise;
    const double b = line.mOffsetDirection - share * line.mRise - radiusAtOrigin * radiusRise;
    const double c = line.mOffsetSq - share * line.mHeight - radiusAtOrigin * radiusAtOrigin;
    if (!ZYN_QEL_ASSERT(!(std::abs(a) <= 1e-12 * line.mDirectionSq),
                        "The ray runs along the cone's wall"))
        return {};
    return line.clip(SolveQuadric(a, b, c));
}

} // namespace

RoundedCone::Ends RoundedCone::sorted(const PathPoint& a, const PathPoint& b) {
    return b.mfRadius < a.mfRadius ? Ends{b, a} : Ends{a, b};
}

bool RoundedCone::areValid(const PathPoint& a, const PathPoint& b) {
    const bool radiiAreFinite = std::isfinite(a.mfRadius) && std::isfinite(b.mfRadius);
    ZYN_QEL_ASSERT(radiiAreFinite, "The cone's radii aren't finite");
    return radiiAreFinite && isFinite4(PositionOf(a)) && isFinite4(PositionOf(b));
}

RoundedCone::RoundedCone(const PathPoint& a, const PathPoint& b,
                         const TransformedGeometry& collection)
    : RoundedCone(sorted(a, b), collection) {}

bool RoundedCone::intersect(Ray& ray, bool cull) const {
    if (!IsSeenBy(*this, ray)) return false;
    const RayAtSegment line(ray, mStart, mEnd);
    const float growth = mfEndRadius - mfRadius;
    HitSpan span;
    if (!line.hasLength()) {
        // only the end balls
    } else if (growth < 1e-10f) {
        if (!line.isParallel()) span.add(line.clip(line.endlessTube(mfRadius)));
    } else {
        span.add(CrossWall(line, mfRadius, growth));
    }
    if (mbStartCap) span.add(line.startBall(mfRadius));
    if (mbEndCap) span.add(line.endBall(mfEndRadius));
    return AcceptHit(*this, span, cull, &ray);
}

} // namespace ZYN
