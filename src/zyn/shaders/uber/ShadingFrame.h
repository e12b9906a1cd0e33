#pragma once

#include <algorithm>

#include "zyn/lighting/ShadingPoint.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/textures/Texture2D.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {

// The width of the ray's cone at its hit, in texture coordinates.
inline float textureFootprint(const Ray& ray, const HitAttributes& hit) {
    return ray.footprintAt(ray.mfTMax) * hit.mTexCoordScales[0];
}

// Only what the camera sees, directly or reflected, is worth smooth texels.
inline TEXEL_FILTER texelFilter(const Ray& ray) {
    return ray.getCounter(COUNT_DIFFUSE) == 0 ? FILTER_BILINEAR : FILTER_NEAREST;
}

// A hit as lit by the uber shader: the point for the lights, and its origin. mPosition is lifted
// off the surface before light is gathered; mHit.mPosition stays on it, and is the start of rays
// that pass through the surface.
struct ShadingFrame : ShadingPoint {
    float4 mPlainNormal; // mNormal before the material bent it

    // The normal was changed or mPosition lifted: rays that leave the surface start at mPosition.
    bool mbPerturbed = false;

    // A rough surface bends mNormal at random: the standard deviation is half of the roughness.
    float mfRoughness = 0;
    float4 mMeanNormal = mNormal; // mNormal without that

    // Moves mPosition from the flat face to the smooth surface described by its normals. Otherwise
    // neighbouring flat faces would cast shadows on it.
    void liftPosition() {
        const float height = mHit.getSmoothSurfaceOffset(mbBackfacing);
        mPosition += mHit.mNormal * (mbBackfacing ? -height : height);
    }

    // A ray that the surface mirrors or refracts.
    Ray makeRay(const float4& origin, const float4& direction, float weight) const {
        Ray ray(mRay, origin, direction, weight);
        ray.mbBent |= mfRoughness > 0;
        return ray;
    }

    // The same for another ray that hits the surface here.
    ShadingFrame seenAlong(const Ray& ray) const {
        return {{mPosition, mNormal, mGeometricNormal, mView, ray, mHit, mContext, mbBackfacing},
                mPlainNormal,
                mbPerturbed,
                mfRoughness,
                mMeanNormal};
    }

    // Paths that matter little gather light from other surfaces at random, and that light counts
    // the more: it is divided by the chance. The random numbers are below 1.
    float gatherChance() const { return std::min(mRay.mfWeight, 1.0f); }
    bool gathers() const {
        return mRay.mfWeight >= 1 || mRay.mfWeight > mContext.sample1DForRay(mRay);
    }

    uint32_t diffuseDepth() const { return mRay.getCounter(COUNT_DIFFUSE); }
    float footprint() const { return textureFootprint(mRay, mHit); }
    TEXEL_FILTER filter() const { return texelFilter(mRay); }
};

} // namespace ZYN
