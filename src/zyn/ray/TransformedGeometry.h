#pragma once

#include <cstdint>

#include "zyn/core/objects/Ref.h"
#include "zyn/core/objects/RefCountedObject.h"
#include "zyn/math/BBox.h"

namespace ZYN {

class LightCollection;
struct StreamDesc;

// A geometry as placed in the world: base of the transformed triangle meshes and of the primitive
// collection. HitAttributes::mpGeometry points to one, so that shaders can query the face without
// knowing its kind.
// Render threads call the const operations concurrently; everything else happens before.
class TransformedGeometry : public virtual RefCountedObject {
public:
    // Counts the primitives below and above a pair of planes along an axis; those between the
    // planes count on both sides. The base writes 0.
    virtual void countSplitPrimitives(int axis, float lowerPlane, float upperPlane, float minExtent,
                                      uint32_t* below, uint32_t* above) const;

    // The face stream for a FACE_ATTRIBUTE, and the mask of the existing ones. Geometry without
    // faces has none.
    virtual const StreamDesc* getFaceStream(uint32_t /*faceAttribute*/) const { return nullptr; }
    virtual uint32_t getFaceStreamMask() const { return 0; }
    // The FACE_FLAG bits that the client has there now; kDefaultFaceFlags without such a stream.
    uint32_t getFaceFlags(uint32_t face) const;

    virtual const Matrix4& getMatrix() const { return mMatrix; }   // object space to world space
    virtual const Matrix4& getInverse() const { return mInverse; } // and back
    const Matrix4& getNormalMatrix() const { return mNormalMatrix; }

    // Whether the matrix turns left hands into right ones, and so the order of a face's vertices.
    bool isMirrored() const { return mbMirrored; }

    // The id of a face in the scene's mesh light; -1 when it gives none.
    virtual int32_t getMeshLightIndex(uint32_t /*face*/) const { return -1; }

    // The solid angle of a face seen from a point, in steradians.
    virtual float getSolidAngle(uint32_t /*face*/, const float4& /*point*/) const { return 0; }
    virtual float getDistance(uint32_t /*face*/, const float4& /*point*/) const { return 0; }

    // The height along `normal` of the smooth surface over the flat face. Secondary rays start that
    // much higher, so that neighbouring flat faces don't shade the smooth surface. `weights` are
    // the hit's; `flip` is set for a back-facing hit.
    virtual float getSmoothSurfaceOffset(uint32_t /*face*/, const float4& /*weights*/,
                                         const float4& /*normal*/, bool /*flip*/) const {
        return 0;
    }

    // Replaces the shading normal if one of the face's vertex normals points away from `direction`.
    virtual void correctShadingNormal(uint32_t /*face*/, const float4& /*weights*/, bool /*flip*/,
                                      const float4& /*direction*/, float4* /*normal*/) const {}

    // Whether the point is in the unit cube of the geometry's space, where volumes are.
    bool isAround(const float4& point) const;

    // The client's object attached to the source geometry (its volume), or null.
    virtual RefCountedObject* getGeometryUserRef() const { return nullptr; }

    // Sets all three matrices. False, with nothing changed, if the matrix is singular.
    bool setMatrix(const Matrix4& matrix);

    // The lights of the instance, which a hit passes on to its shader.
    virtual const LightCollection* getLightCollection() const { return nullptr; }
    virtual const LightCollection* getSecondLightCollection() const { return nullptr; }

    int32_t mnElementCount = 0; // primitives that a ray can hit
    BBox mBounds;               // in the world; empty until a mesh is built

protected:
    Matrix4 mMatrix = Matrix4::identity();
    Matrix4 mNormalMatrix = Matrix4::identity();
    Matrix4 mInverse = Matrix4::identity();

private:
    bool mbMirrored = false;
};

} // namespace ZYN
