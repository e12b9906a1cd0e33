#pragma once

#include "zyn/primitives/Quadrics.h"

namespace ZYN {

// A ray relative to a segment: the dot products needed for tubes, cones and their end balls.
// Heights along the axis run from 0 at its start to mLengthSq at its end.
struct RayAtSegment {
    double mDirectionSq, mOffsetDirection, mOffsetSq; // the offset leads from the start to the ray
    double mRise;                                     // height that the ray gains for each t
    double mHeight;                                   // at the ray's origin
    double mLengthSq;

    RayAtSegment(const Ray& ray, const float4& start, const float4& end) {
        const QelDouble3 direction(ray.mDirection);
        const QelDouble3 offset = QelDouble3(ray.mOrigin) - QelDouble3(start);
        const QelDouble3 axis = QelDouble3(end) - QelDouble3(start);
        mDirectionSq = Dot(direction, direction);
        mOffsetDirection = Dot(offset, direction);
        mOffsetSq = Dot(offset, offset);
        mRise = Dot(direction, axis);
        mHeight = Dot(offset, axis);
        mLengthSq = Dot(axis, axis);
    }

    // Shorter segments consist only of their end balls.
    bool hasLength() const { return mLengthSq >= 1e-24; }

    bool isBeside(double t) const {
        const double height = mHeight + t * mRise;
        return height >= 0 && height <= mLengthSq;
    }

    Crossings startBall(double radius) const {
        return SolveQuadric(mDirectionSq, mOffsetDirection, mOffsetSq - radius * radius);
    }
    Crossings endBall(double radius) const {
        return SolveQuadric(mDirectionSq, mOffsetDirection - mRise,
                            mOffsetSq - 2 * mHeight + mLengthSq - radius * radius);
    }

    // A ray along the axis never crosses the wall of a tube.
    bool isParallel() const { return acrossSq() <= 1e-14 * mDirectionSq; }

    // With the infinite tube of that radius around the axis, for a ray that isn't parallel to it.
    Crossings endlessTube(double radius) const {
        const double rise = mRise / mLengthSq;
        return SolveQuadric(acrossSq(), mOffsetDirection - rise * mHeight,
                            mOffsetSq - mHeight * mHeight / mLengthSq - radius * radius);
    }

    // Only the part between the segment's ends.
    Crossings clip(Crossings crossings) const {
        if (!isBeside(crossings.mEntry)) crossings.mEntry = kInfinity;
        if (!isBeside(crossings.mExit)) crossings.mExit = -kInfinity;
        return crossings;
    }

private:
    double acrossSq() const { return mDirectionSq - mRise * mRise / mLengthSq; }
};

} // namespace ZYN
