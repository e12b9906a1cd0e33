#pragma once

#include "zyn/core/memory/GrowableArray.h"
#include "zyn/math/BBox.h"

namespace ZYN {

class PreShader;
class RenderContext;

// A glowing triangle of a scene. The positions and the pre-shader belong to the mesh.
struct MeshLightNode {
    const float4* mpPosition[3];
    const PreShader* mpPreShader;
    uint32_t mnFace;
    int32_t mnId = 0;    // counts from 0 in the order of registration
    int32_t mnLeaf = -1; // in the tree

    float getArea() const;
    BBox getBox() const;

    // The emission at a place given by the weights of its first two vertices.
    float4 getEmission(float2 weights, float footprint, const float4& place,
                       RenderContext& context) const;
};

// The glowing triangles of a scene as the leaves of a binary tree. Neighbours share a branch; the
// children of branch i are 2i + 1 and 2i + 2.
class MeshLightTree {
public:
    static constexpr int32_t kRoot = 0;

    // Returns the triangle's id, or -1 without memory.
    int32_t addTriangle(MeshLightNode triangle);

    void clear();

    // Builds the tree if triangles were added. False if there was no memory for it or for a
    // triangle; the tree is empty then.
    bool rebuildIfDirty();

    bool isEmpty() const { return mBVH.isEmpty(); }
    int32_t getTriangleCount() const { return mMeshLightNodes.getSize(); }
    int32_t getBranchCount() const { return mBVH.getSize(); } // with gaps in the numbers
    bool isLeaf(int32_t branch) const { return mBVH[branch] >= 0; }
    const MeshLightNode& getTriangle(int32_t leaf) const { return mMeshLightNodes[mBVH[leaf]]; }

    // Whether a triangle's box in the branch touches the given box.
    bool overlapsBox(int32_t branch, const BBox& box) const;

    // Null if there is no such id.
    const MeshLightNode* findTriangle(int32_t id) const;

private:
    void build(int32_t branch, int32_t begin, int32_t end);

    GrowableArray<MeshLightNode> mMeshLightNodes; // sorted by the build
    GrowableArray<int32_t> mNodeOfId;
    GrowableArray<int32_t> mBVH; // the triangle of a leaf, else -1
    bool mbDirty = false;
    bool mbComplete = true; // every triangle found room
};

} // namespace ZYN
