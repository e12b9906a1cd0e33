#include "zyn/primitives/RoundedSegment.h"

#include "zyn/primitives/RoundSurface.h"
#include "zyn/ray/HitAttributes.h"

namespace ZYN {

RoundedSegment::RoundedSegment(const PathPoint& start, const PathPoint& end, float endRadius,
                               const TransformedGeometry& collection)
    : mfRadius(start.mfRadius),
      mbStartCap(start.mbCap),
      mbEndCap(end.mbCap),
      mStart(PositionOf(start)),
      mEnd(PositionOf(end)),
      mfEndRadius(endRadius),
      mbHasDirection(start.mbHasDirection),
      mCollection(collection),
      mTexCoords{{start.mTexCoord[0], start.mTexCoord[1]}, {end.mTexCoord[0], end.mTexCoord[1]}},
      mDirections{DirectionOf(start), DirectionOf(end)} {}

float4 RoundedSegment::getBoundsMin() const {
    return Min(mStart, mEnd) - BoundsMargin(mfEndRadius);
}

float4 RoundedSegment::getBoundsMax() const {
    return Max(mStart, mEnd) + BoundsMargin(mfEndRadius);
}

void RoundedSegment::getSlabMin(float out[4], const float4 directions[4]) const {
    for (int i = 0; i < 4; ++i)
        out[i] = std::min(Dot4(directions[i], mStart), Dot4(directions[i], mEnd)) -
                 BoundsRadius(mfEndRadius);
}

void RoundedSegment::getSlabMax(float out[4], const float4 directions[4]) const {
    for (int i = 0; i < 4; ++i)
        out[i] = std::max(Dot4(directions[i], mStart), Dot4(directions[i], mEnd)) +
                 BoundsRadius(mfEndRadius);
}

void RoundedSegment::fillHitRecord(const float4& hitPoint, HitAttributes* out) const {
    const float4 point = TransformPoint(mCollection.getInverse(), hitPoint);
    const float4 axis = mEnd - mStart;
    const float share = Dot4(point - mStart, axis) / (Dot4(axis, axis) + 1e-12f);
    const float s = share > 0 ? std::min(share, 1.0f) : 0; // a NaN counts as the start

    const float4 direction = mDirections[0] + (mDirections[1] - mDirections[0]) * s;
    const float4* const given = mbHasDirection ? &direction : nullptr;
    RoundSurface surface = {mStart + axis * s, mfRadius + (mfEndRadius - mfRadius) * s, given};
    // The balls at the ends may stand out of a cone's wall, and be seen inside an open tube.
    const auto tryBall = [&](const RoundSurface& ball) {
        if (ball.distanceFrom(point) < surface.distanceFrom(point)) surface = ball;
    };
    if (mbStartCap) tryBall({mStart, mfRadius, given});
    if (mbEndCap) tryBall({mEnd, mfEndRadius, given});
    FillRoundSurface(surface, point, mCollection, out);
    out->mBinormal = normalize(Cross(axis, out->mNormal));
    out->mTangent = TransformDirection(mCollection.getMatrix(), axis);
    const float2 texCoord = mTexCoords[0] + scale2(mTexCoords[1] - mTexCoords[0], s);
    out->mTexCoords[0] = {texCoord.x, texCoord.y, 0, 1};
}

} // namespace ZYN
