#pragma once

#include "zyn/primitives/RoundedSegment.h"

namespace ZYN {

// A straight piece of tube with a changing radius. It starts at the end with the smaller radius,
// whatever the order on the path.
class RoundedCone final : public RoundedSegment {
public:
    // Whether the points give a cone. Reports invalid radii.
    static bool areValid(const PathPoint& a, const PathPoint& b);

    RoundedCone(const PathPoint& a, const PathPoint& b, const TransformedGeometry& collection);

    bool intersect(Ray& ray, bool cull) const override;

private:
    struct Ends {
        const PathPoint &mThin, &mThick;
    };
    static Ends sorted(const PathPoint& a, const PathPoint& b);

    RoundedCone(const Ends& ends, const TransformedGeometry& collection)
        : RoundedSegment(ends.mThin, ends.mThick, ends.mThick.mfRadius, collection) {}
};

} // namespace ZYN
