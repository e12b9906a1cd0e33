#include "zyn/primitives/Sphere.h"

#include "zyn/primitives/Quadrics.h"
#include "zyn/primitives/RoundSurface.h"
#include "zyn/ray/HitAttributes.h"

namespace ZYN {

bool Sphere::isValid(const PathPoint& point) {
    return isFinite4(PositionOf(point)) && std::isfinite(point.mfRadius);
}

Sphere::Sphere(const PathPoint& point, const TransformedGeometry& collection)
    : mfRadius(point.mfRadius),
      mbHasDirection(point.mbHasDirection),
      mCentre(PositionOf(point)),
      mDirection(DirectionOf(point)),
      mColor(point.mColor[0], point.mColor[1], point.mColor[2], point.mColor[3]),
      mTexCoord(point.mTexCoord[0], point.mTexCoord[1], 0, 1),
      mCollection(collection) {}

float4 Sphere::getBoundsMin() const { return mCentre - BoundsMargin(mfRadius); }

float4 Sphere::getBoundsMax() const { return mCentre + BoundsMargin(mfRadius); }

void Sphere::getSlabMin(float out[4], const float4 directions[4]) const {
    for (int i = 0; i < 4; ++i)
        out[i] = Dot4(directions[i], mCentre) - BoundsRadius(mfRadius);
}

void Sphere::getSlabMax(float out[4], const float4 directions[4]) const {
    for (int i = 0; i < 4; ++i)
        out[i] = Dot4(directions[i], mCentre) + BoundsRadius(mfRadius);
}

bool Sphere::intersect(Ray& ray, bool cull) const {
    if (!IsSeenBy(*this, ray)) return false;
    const QelDouble3 direction(ray.mDirection);
    const QelDouble3 offset = QelDouble3(ray.mOrigin) - QelDouble3(mCentre);
    const double radius = mfRadius;
    HitSpan span;
    span.add(SolveQuadric(Dot(direction, direction), Dot(offset, direction),
                          Dot(offset, offset) - radius * radius));
    return AcceptHit(*this, span, cull, &ray);
}

void Sphere::fillHitRecord(const float4& hitPoint, HitAttributes* out) const {
    const float4 point = TransformPoint(mCollection.getInverse(), hitPoint);
    FillRoundSurface({mCentre, mfRadius, mbHasDirection ? &mDirection : nullptr}, point,
                     mCollection, out);
    out->mTangent = out->mBinormal = float4(0.0f);
    out->mColor0 = mColor;
    out->mTexCoords[0] = mTexCoord;
}

} // namespace ZYN
