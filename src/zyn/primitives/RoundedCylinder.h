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

private:
    // Whether the place lies inside a neighbour on the path, which makes one body with this tube.
    bool isInsideNeighbour(const Ray& ray, double distance) const;
    bool contains(const float4& point) const;
};

} // namespace ZYN
