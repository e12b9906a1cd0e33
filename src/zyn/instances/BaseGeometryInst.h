#pragma once

#include <vector>

#include "zyn/core/memory/Memory.h"
#include "zyn/core/objects/TimeStampedObject.h"
#include "zyn/instances/IBaseGeometryInst.h"
#include "zyn/instances/RenderTree.h"
#include "zyn/transformers/Transformer.h"

namespace ZYN {

// The common part of both kinds of instances. An instance owns one render-tree node for each place
// at which it stands in the scene, and a single free one while it stands nowhere. A node never
// outlives its instance.
class BaseGeometryInst : public TimeStampedObject,
                         public virtual IBaseGeometryInst,
                         public LibraryAllocated {
public:
    BaseGeometryInst();

    void setUserFlag(bool flag) override { mbUserFlag = flag; }
    void setTransformer(const Ref<ITransformer>& transformer) override;
    Ref<ITransformer> getTransformer() const override { return mpTransformer; }
    void getBounds(float* minX, float* minY, float* minZ, float* maxX, float* maxY,
                   float* maxZ) override;
    void setUserData(uint64_t data) override { mnUserData = data; }
    uint64_t getUserData() const override { return mnUserData; }

    virtual void ensureLoaded() = 0;

    // True when anything that shapes or places what is below changed after the stamp.
    virtual bool isModifiedSince(uint32_t stamp) const = 0;

    // The mesh of this instance as it stands in the world with that matrix; null for a group.
    virtual Ref<TransformedTriMesh> createTransformedGeometry(const Matrix4&) { return nullptr; }

    // The geometry of this instance without a count; null for a group.
    virtual const Geometry* getGeometry() const { return nullptr; }

    // Whether this is the instance, or has it anywhere below.
    virtual bool contains(const BaseGeometryInst* instance) const { return instance == this; }

    RenderTree* getFirstNode() const { return mNodes.front().get(); }
    const std::vector<Ref<RenderTree>>& getNodes() const { return mNodes; }

    // A node for one more place in the scene, with nodes for everything below. Throws
    // std::bad_alloc.
    Ref<RenderTree> obtainNode();

    // The instance no longer stands at the node's place.
    void releaseNode(RenderTree* node);

    // Stands at one more place, below the last child of the node. When that throws, nothing has
    // changed.
    void standBelow(RenderTree* node);

    // The list alone, without what hangs below the node. The last node stays.
    void addNode(const Ref<RenderTree>& node);
    void removeNode(const RenderTree* node);

    // The transformer without a count.
    const Transformer* getOwnTransformer() const { return mpTransformer.get(); }

protected:
    virtual void addChildNodes(RenderTree*) {}

    // Everything below the node leaves its place there.
    static void clearNode(RenderTree* node);

    // Something changed that the meshes at all places were made from.
    void invalidateNodes();

private:
    std::vector<Ref<RenderTree>> mNodes; // never empty
    Ref<Transformer> mpTransformer;
    bool mbUserFlag = true;
    uint64_t mnUserData = 0;
};

} // namespace ZYN
