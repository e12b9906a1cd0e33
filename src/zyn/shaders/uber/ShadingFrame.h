#pragma once

#include "zyn/lighting/ShadingPoint.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/textures/Texture2D.h"

namespace ZYN {

// The width of the ray's cone at its hit, in texture coordinates.
inline float textureFootprint(const Ray& ray, const HitAttributes& hit) {
    return ray.footprintAt(ray.mfTMax) * hit.mTexCoordScales[0];
}

// Only what the camera sees, directly or mirrored, is worth smooth texels.
inline TEXEL_FILTER texelFilter(const Ray& ray) {
    return ray.getCounter(COUNT_DIFFUSE) == 0 ? FILTER_BILINEAR : FILTER_NEAREST;
}

// A hit as the uber shader lights it: the point that lights are asked about, and how it came about.
// mPosition gets lifted off the surface before any light is gathered; mHit.mPosition stays on it,
// and is where rays start that go on through the surface.
struct ShadingFrame : ShadingPoint {
    float4 mPlainNormal; // mNormal before the material bent it

    // The normal was bent, or mPosition is lifted: rays that leave the surface start at mPosition.
    bool mbPerturbed = false;

    // Moves mPosition from the flat face to the smooth surface that its normals describe. The flat
    // faces next to it would throw shadows on it otherwise.
    void liftPosition() {
        const float height = mHit.getSmoothSurfaceOffset(mbBackfacing);
        mPosition += mHit.mNormal * (mbBackfacing ? -height : height);
    }

    uint32_t diffuseDepth() const { return mRay.getCounter(COUNT_DIFFUSE); }
    float footprint() const { return textureFootprint(mRay, mHit); }
    TEXEL_FILTER filter() const { return texelFilter(mRay); }
};

} // namespace ZYN
