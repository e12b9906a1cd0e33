#pragma once

#include <vector>

#include "zyn/core/memory/Memory.h"
#include "zyn/core/objects/Ref.h"
#include "zyn/instances/TransformedTriMesh.h"

namespace ZYN {

class BaseGeometryInst;
class GroundPlane;

// One place at which an instance stands in the scene. The scene's graph of instances unfolds into a
// tree of these nodes, and each node of a mesh instance holds the mesh as it stands there.
// Boxes, counts and meshes are made when asked for, and forgotten up to the root when something
// below changes. All of it happens between renders, on one thread.
class RenderTree : public RefCountedObject, public LibraryAllocated {
public:
    explicit RenderTree(BaseGeometryInst* owner) : mpBaseGeomInst(owner) {}
    ~RenderTree() override;

    void addChild(const Ref<RenderTree>& child);
    // Removes a child, which then stands alone. The last one moves to its place.
    Ref<RenderTree> takeChild(size_t place);

    // Everything below in the world.
    const BBox& getBounds();
    uint32_t getPrimitiveCount();

    // False when there was no memory for a mesh below. refresh() lets it be tried again.
    bool isComplete() const { return mbComplete; }

    // Recomputes the matrices from here on down, and forgets what depends on them.
    void updateTransforms();

    // Forgets the mesh of this node, and boxes and counts from here up to the root.
    void invalidate();

    // Forgets what came from geometries and transformers that were edited since, here, below, and
    // in the groups around it. Called before the node is used: what was edited knows nothing of the
    // places at which it is used.
    void refresh();

    // Whether anything here or below was forgotten after the stamp.
    bool isModifiedSince(uint32_t stamp) const { return IsLaterStamp(mnChangeStamp, stamp); }

    bool isLeaf() const { return mpLeafGeometry.get() != nullptr; } // once its box was asked for
    bool isOwnedBy(const BaseGeometryInst* instance) const { return mpBaseGeomInst == instance; }
    BaseGeometryInst* getOwner() const { return mpBaseGeomInst; }
    RenderTree* getParent() const { return mpParent; }
    size_t getPlace() const { return mnPlace; } // among the parent's children

    // Where the owner keeps this node, so that it needn't search.
    void setOwnerPlace(size_t place) { mnOwnerPlace = place; }
    size_t getOwnerPlace() const { return mnOwnerPlace; }

    // A scene's root stands below nothing, and yet its place is taken.
    void setSceneRoot(bool isRoot) { mbSceneRoot = isRoot; }
    bool isFree() const { return !mpParent && !mbSceneRoot; }

    const std::vector<Ref<RenderTree>>& getChildren() const { return mChildren; }
    const Matrix4& getMatrix() const { return mMatrix; }

    // Whether a shader here or below started or stopped to emit light after the stamp.
    bool hasSwitchedSince(uint32_t stamp) const;
    void addToMeshLight(EmissiveTriangles* light);

    // Calls visit(mesh) for the mesh at each place below. After refresh() these are the ones that
    // stay, and after getBounds() all.
    template <class Visit>
    void visitMeshes(const Visit& visit) const {
        if (mpLeafGeometry) visit(mpLeafGeometry);
        for (const Ref<RenderTree>& child : mChildren)
            child->visitMeshes(visit);
    }
    std::vector<Ref<TransformedTriMesh>> collectMeshes();

    // Adds the meshes below that hold a volume.
    void collectVolumes(std::vector<const TransformedGeometry*>* meshes) const;
    void collectGround(GroundPlane* ground) const; // the faces with FACE_GROUND

private:
    void setParent(RenderTree* parent); // null for none
    void updateBounds();
    void refreshPlace();
    void refreshContents();

    BBox mBounds;
    Matrix4 mMatrix = Matrix4::identity(); // object space to the world
    uint32_t mnPrimitiveCount = 0;
    bool mbValid = false; // box, count and mesh are up to date
    bool mbComplete = true;
    bool mbSceneRoot = false;
    uint32_t mnChangeStamp = NextChangeStamp();
    uint32_t mnTransformerStamp = 0; // what the matrix was computed from
    uint32_t mnGeometryStamp = 0;    // what the mesh was made from
    size_t mnPlace = 0;
    size_t mnOwnerPlace = 0;
    RenderTree* mpParent = nullptr;
    BaseGeometryInst* mpBaseGeomInst;
    Ref<TransformedTriMesh> mpLeafGeometry;
    std::vector<Ref<RenderTree>> mChildren;
};

} // namespace ZYN
