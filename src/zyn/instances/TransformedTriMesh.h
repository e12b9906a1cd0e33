#pragma once

#include <map>
#include <memory>
#include <vector>

#include "zyn/core/memory/GrowableArray.h"
#include "zyn/core/memory/Memory.h"
#include "zyn/geometry/Triangle.h"
#include "zyn/geometry/TriangleMesh.h"
#include "zyn/geometry/VertexRecords.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/ray/PreShader.h"
#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {

class EmissiveTriangles;
class GeometryInst;
class IShader;
class Shader;

// A triangle mesh as it stands in the world at one place of an instance: its vertices, a Triangle
// for every face that has an area, and the pre-shaders of the faces. It is complete once it is
// constructed, and the node of the render tree that asked for it drops it when anything changes.
// A mesh that can't be built is empty: one that lacks data or a shader, and one without memory.
class TransformedTriMesh final : public TransformedGeometry, public LibraryAllocated {
public:
    // The owner keeps the source and its shader alive.
    TransformedTriMesh(const TriangleMesh& source, const Matrix4& matrix,
                       const GeometryInst& owner);

    void countSplitPrimitives(int axis, float lowerPlane, float upperPlane, float minExtent,
                              uint32_t* below, uint32_t* above) const override;
    const StreamDesc* getFaceStream(uint32_t faceAttribute) const override;
    uint32_t getFaceStreamMask() const override { return mSource.getFaceMask(); }
    int32_t getMeshLightIndex(uint32_t face) const override {
        return face < mLightIndices.size() ? mLightIndices[face] : -1;
    }
    float getSolidAngle(uint32_t face, const float4& point) const override;
    float getDistance(uint32_t face, const float4& point) const override;
    float getSmoothSurfaceOffset(uint32_t face, const float4& weights, const float4& normal,
                                 bool flip) const override;
    void correctShadingNormal(uint32_t face, const float4& weights, bool flip,
                              const float4& direction, float4* normal) const override;
    RefCountedObject* getGeometryUserRef() const override { return mSource.getUserObject(); }
    const LightCollection* getLightCollection() const override;
    const LightCollection* getSecondLightCollection() const override;

    // False when there was no memory for it.
    bool isComplete() const { return mbComplete; }

    // Whether rays can be inside the volume that the client attached. One without surface can't be
    // left again, and a flat one has no inside.
    bool hasVolume() const { return mbHasInverse && mnElementCount > 0 && getGeometryUserRef(); }

    bool hasOneSidedFaces() const;
    bool isGround() const { return mnElementCount > 0 && mElements[0].mFlags & FACE_GROUND; }

    // The triangles in the order of their faces: mnElementCount of them.
    const Triangle* getElements() const { return mElements.begin(); }

    // The three vertices of a source face, or null when there is none, and where one stands in the
    // world.
    const uint32_t* getFace(int32_t face) const { return mSource.getFace(face); }
    const float4* getVertex(uint32_t vertex) const { return mVertices.getVertex(vertex); }

    // What turns hits on the faces of that shader into surfaces. Null without a shader.
    std::unique_ptr<PreShader> createPreShader(const Shader* shader) const;

    // The source face of a triangle; -1 when there is no such triangle.
    int32_t getElementFace(int32_t nFaceID) const;

    // Whether a shader of the mesh started or stopped to emit light after the stamp.
    bool hasSwitchedSince(uint32_t stamp) const;

    // Hands over every face whose shader emits light, and notes their ids.
    void addEmissiveTriangles(EmissiveTriangles* light);

private:
    struct FaceShader {
        Shader* mpShader;
        std::unique_ptr<PreShader> mpPreShader;
    };

    enum MESH_STATE { MESH_READY, MESH_EMPTY, MESH_WITHOUT_MEMORY };

    bool build();
    MESH_STATE addPreShaders(); // empty when a face has no shader
    void addElements();
    void clear();

    IShader* getShader(int32_t face) const;

    bool mbHasInverse;
    bool mbComplete;
    const TriangleMesh& mSource;
    const GeometryInst& mOwner;
    VertexRecords mVertices;
    std::map<IShader*, FaceShader> mShaders;
    GrowableArray<Triangle> mElements;
    std::vector<int32_t> mLightIndices; // of each source face, if any gives light
};

} // namespace ZYN
