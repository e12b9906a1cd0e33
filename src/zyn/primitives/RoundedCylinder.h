#pragma once

#include "zyn/primitives/RoundedSegment.h"

namespace ZYN {

// A straight piece of tube with the start point's radius.
class RoundedCylinder final : public RoundedSegment {
public:
    // Whether a tube can be made from the points; reports a radius that is no number.
    static bool areValid(const PathPoint& start, const PathPoint& end);

    RoundedCylinder(const PathPoint& start, const PathPoint& end,
                    const TransformedGeometry& collection)
        : RoundedSegment(start, end, start.mfRadius, collection) {}

    bool intersect(Ray& ray, bool cull) const override;
};

} // namespace ZYN
