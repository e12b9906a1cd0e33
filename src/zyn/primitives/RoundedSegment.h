#pragma once

#include "zyn/primitives/PathPoint.h"
#include "zyn/ray/Primitive.h"

namespace ZYN {

class TransformedGeometry;

// Base of the shapes around the line between two points of a path. Either end can be closed with a
// ball; otherwise the tube is open there.
//
// A ray's test reads the first 64 bytes: one cache line.
class alignas(64) RoundedSegment : public Primitive {
public:
    // Halfway between the ends.
    float4 getCentre() const override { return (mStart + mEnd) * 0.5f; }
    float4 getBoundsMin() const override;
    float4 getBoundsMax() const override;
    void getSlabMin(float out[4], const float4 directions[4]) const override;
    void getSlabMax(float out[4], const float4 directions[4]) const override;
    void fillHitRecord(const float4& hitPoint, HitAttributes* out) const override;

    // Notes that the path goes on from the segment right before this one in memory.
    void continueFrom(RoundedSegment* before) { before->mbHasNext = mbHasPrevious = true; }

protected:
    RoundedSegment(const PathPoint& start, const PathPoint& end, float endRadius,
                   const TransformedGeometry& collection);

    float mfRadius;
    bool mbStartCap;
    bool mbEndCap;
    bool mbHasPrevious = false; // continueFrom
    bool mbHasNext = false;
    float4 mStart;
    float4 mEnd;

    float mfEndRadius; // not below mfRadius

private:
    bool mbHasDirection;
    const TransformedGeometry& mCollection;
    float2 mTexCoords[2];  // at the start and at the end
    float4 mDirections[2]; // the normals there, in world space, if there are any
};

} // namespace ZYN
