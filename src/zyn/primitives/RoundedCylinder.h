#pragma once

#include "zyn/primitives/RoundedSegment.h"

namespace ZYN {

// A straight piece of tube with the start point's radius.
class RoundedCylinder final : public RoundedSegment {
public:
    // Whether the points give a tube. Reports an invalid radius.
    static bool areValid(const PathPoint& start, const PathPoint& end);

    RoundedCylinder(const PathPoint& start, const PathPoint& end,
                    const TransformedGeometry& collection)
        : RoundedSegment(start, end, start.mfRadius, collection) {}

    bool intersect(Ray& ray, bool cull) const override;
};

} // namespace ZYN
