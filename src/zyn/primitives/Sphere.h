#pragma once

#include "zyn/primitives/PathPoint.h"
#include "zyn/ray/Primitive.h"

namespace ZYN {

class TransformedGeometry;

class alignas(64) Sphere final : public Primitive {
public:
    // Whether the point gives a sphere: all its numbers must be finite.
    static bool isValid(const PathPoint& point);

    Sphere(const PathPoint& point, const TransformedGeometry& collection);

    float4 getCentre() const override { return mCentre; }
    float4 getBoundsMin() const override;
    float4 getBoundsMax() const override;
    void getSlabMin(float out[4], const float4 directions[4]) const override;
    void getSlabMax(float out[4], const float4 directions[4]) const override;
    bool intersect(Ray& ray, bool cull) const override;
    void fillHitRecord(const float4& hitPoint, HitAttributes* out) const override;

private:
    float mfRadius;
    bool mbHasDirection;
    float4 mCentre;
    float4 mDirection; // the normal everywhere, in world space, if there is one
    float4 mColor;
    float4 mTexCoord;
    const TransformedGeometry& mCollection;
};

} // namespace ZYN
