#pragma once

#include <cstdint>

#include "zyn/core/Ref.h"
#include "zyn/core/RefCountedObject.h"
#include "zyn/math/BBox.h"

namespace ZYN {

class LightCollection;
struct StreamDesc;

// A geometry as it stands in the world: the base of the transformed triangle meshes and of the
// primitive collection. HitAttributes::mpGeometry points at one, so that shaders can ask about the
// face that was hit without knowing which of the two it belongs to.
// Render threads call the const operations at the same time; everything else happens before.
class TransformedGeometry : public virtual RefCountedObject {
public:
    // Counts the primitives below and above a pair of planes along an axis; one that lies between
    // them counts on both sides. The base writes 0.
    virtual void countSplitPrimitives(int axis, float lowerPlane, float upperPlane, float minExtent,
                                      uint32_t* below, uint32_t* above) const;

    // The face stream for a FACE_ATTRIBUTE, and the mask of those that exist. Geometry without
    // faces has none.
    virtual const StreamDesc* getFaceStream(uint32_t /*faceAttribute*/) const { return nullptr; }
    virtual uint32_t getFaceStreamMask() const { return 0; }

    virtual const Matrix4& getMatrix() const { return mMatrix; }   // object space to world space
    virtual const Matrix4& getInverse() const { return mInverse; } // and back
    const Matrix4& getInverseNormalMatrix() const { return mInverseNormalMatrix; }
    const Matrix4& getNormalMatrix() const { return mNormalMatrix; }

    // The solid angle that a face covers as seen from a point, in steradians.
    virtual float getSolidAngle(uint32_t /*face*/, const float4& /*point*/) const { return 0; }
    virtual float getDistance(uint32_t /*face*/, const float4& /*point*/) const { return 0; }

    // How far the smooth surface that the vertex normals describe lies above the flat face, along
    // `normal`. Secondary rays start that much higher, so that the flat faces next to them throw no
    // shadow on the smooth surface. `weights` are the hit's; `flip` is set for a back-facing hit.
    virtual float getSmoothSurfaceOffset(uint32_t /*face*/, const float4& /*weights*/,
                                         const float4& /*normal*/, bool /*flip*/) const {
        return 0;
    }

    // Replaces the shading normal when one of the face's vertex normals turns away from
    // `direction`; otherwise *normal stays.
    virtual void correctShadingNormal(uint32_t /*face*/, const float4& /*weights*/, bool /*flip*/,
                                      const float4& /*direction*/, float4* /*normal*/) const {}

    // Whether the point lies in the unit cube of the geometry's space, where volumes are.
    bool isAround(const float4& point) const;

    // The object that the client attached to the source geometry (its volume), or null.
    virtual RefCountedObject* getGeometryUserRef() const { return nullptr; }

    // Sets all four matrices. False when the matrix has no inverse: then nothing changes.
    virtual bool setMatrix(const Matrix4& matrix);

    // The lights of whoever placed it, which a hit hands on to its shader.
    virtual const LightCollection* getLightCollection() const { return nullptr; }
    virtual const LightCollection* getSecondLightCollection() const { return nullptr; }

    int32_t mnElementCount = 0; // primitives that a ray can hit
    BBox mBounds;               // in the world; empty until a mesh is built

protected:
    Matrix4 mMatrix = Matrix4::identity();
    Matrix4 mNormalMatrix = Matrix4::identity();
    Matrix4 mInverse = Matrix4::identity();
    Matrix4 mInverseNormalMatrix = Matrix4::identity();
};

} // namespace ZYN
