#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"
#include "zyn/ray/FaceFlag.h"

namespace ZYN {

class LightCollection;
class TransformedGeometry;

// The surface at a hit, in world space. A pre-shader fills it in and a shader reads it, both on the
// stack. It starts cleared, so attributes that the mesh lacks read as 0.
struct alignas(16) HitAttributes {
    static constexpr int kTexCoordSets = 8;

    float4 mBarycentric = float4(0.0f);     // weights of the face's three vertices
    float4 mPosition = float4(0.0f);        // w = 1
    float4 mNormal = float4(0.0f);          // unit, interpolated; never turned towards the ray
    float4 mGeometricNormal = float4(0.0f); // unit, of the flat face, on the side of mNormal
    float4 mTangent = float4(0.0f);
    float4 mBinormal = float4(0.0f);
    float4 mColor0 = float4(0.0f);
    float4 mColor1 = float4(0.0f);
    float4 mTexCoords[kTexCoordSets] = {};
    float mTexCoordScales[kTexCoordSets] = {}; // texture distance for each unit of world distance

    uint32_t mnFace = 0;
    uint32_t mnFaceFlags = kDefaultFaceFlags; // TransformedGeometry::getFaceFlags
    bool mbFlat = false; // the vertex normals are known to be those of the flat face
    const TransformedGeometry* mpGeometry = nullptr; // set once a pre-shader ran
    const LightCollection* mpLightCollection = nullptr;
    const LightCollection* mpSecondLightCollection = nullptr;

    float2 texCoord() const { return {mTexCoords[0].x, mTexCoords[0].y}; }

    // This face's element of a face stream (a FACE_ATTRIBUTE), or null if the mesh doesn't have it.
    const void* getFaceAttribute(uint32_t faceAttribute) const;

    // The height above the flat face of the smooth surface that its normals describe.
    float getSmoothSurfaceOffset(bool backfacing) const;
};

} // namespace ZYN
