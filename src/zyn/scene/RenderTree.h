#pragma once

#include <vector>

#include "zyn/core/Memory.h"
#include "zyn/core/Ref.h"
#include "zyn/math/BBox.h"
#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {

class BaseGeometryInst;
class MeshLight;
struct TriTreeNode;

// One place at which an instance stands in the scene. The scene's graph of instances unfolds into a
// tree of these nodes, and each node of a mesh instance holds the mesh as it stands there.
// Boxes and counts are computed when asked for, and forgotten up to the root when something below
// changes. All of it happens while the scene is prepared, on one thread.
class RenderTree : public RefCountedObject, public LibraryAllocated {
public:
    explicit RenderTree(BaseGeometryInst* owner) : mpBaseGeomInst(owner) {}
    ~RenderTree() override;

    void addChild(const Ref<RenderTree>& child);
    void removeChild(const RenderTree* child);

    const BBox& getBounds();
    uint32_t getPrimitiveCount();

    // Recomputes the matrices from here on down, and forgets what depends on them.
    void updateTransforms();

    // Forgets boxes and counts from here up to the root.
    void invalidate();

    bool isLeaf() const { return mpLeafGeometry.get() != nullptr; }
    bool isOwnedBy(const BaseGeometryInst* instance) const { return mpBaseGeomInst == instance; }
    RenderTree* getParent() const { return mpParent; }
    const std::vector<Ref<RenderTree>>& getChildren() const { return mChildren; }
    const Matrix4& getMatrix() const { return mMatrix; }

    // The tree over the triangles of a leaf's mesh.
    const TriTreeNode* getMeshTree() const;

    bool checkAndClearShaderChanges();
    void addToMeshLight(MeshLight* light);

private:
    void updateBounds();

    BBox mBounds;
    Matrix4 mMatrix = Matrix4::identity(); // object space to the world
    uint32_t mnPrimitiveCount = 0;
    bool mbValid = false; // box and count are up to date
    RenderTree* mpParent = nullptr;
    BaseGeometryInst* mpBaseGeomInst;
    Ref<TransformedGeometry> mpLeafGeometry;
    std::vector<Ref<RenderTree>> mChildren;
};

} // namespace ZYN
