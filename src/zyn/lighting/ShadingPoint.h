#pragma once

#include "zyn/math/Vector.h"

namespace ZYN {

struct HitAttributes;
struct Ray;
class RenderContext;

// A point to be lit, with everything that lights and BRDFs may need. It is on the shader's stack.
struct ShadingPoint {
    float4 mPosition;        // w = 1
    float4 mNormal;          // unit, with every bump, towards the viewer
    float4 mGeometricNormal; // unit, of the flat face, towards the viewer
    float4 mView;            // unit, from the point towards the viewer
    const Ray& mRay;         // the ray that hit the surface here
    const HitAttributes& mHit;
    RenderContext& mContext; // the calling thread's
    bool mbBackfacing = false;

    // The same surface, seen from another position on it.
    ShadingPoint movedTo(const float4& position) const {
        ShadingPoint moved = *this;
        moved.mPosition = position;
        return moved;
    }

    // The same place, facing the other way.
    ShadingPoint turnedRound() const {
        ShadingPoint turned = *this;
        turned.mNormal = -mNormal;
        turned.mGeometricNormal = -mGeometricNormal;
        return turned;
    }
};

// What a light shall add.
struct LightTerms {
    bool mbShadows = true;
    bool mbDiffuse = true;
    bool mbSpecular = true;
};

// One place on a light, as seen from a point.
struct LightSample {
    float4 mDirection = {1, 0, 0, 0}; // unit, from the point towards the light
    float mfDistance = 0;
    float4 mColor = float4(0.0f); // what arrives, before attenuation, shadows and BRDF
};

} // namespace ZYN
