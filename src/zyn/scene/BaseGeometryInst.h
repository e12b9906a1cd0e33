#pragma once

#include <vector>

#include "zyn/core/Memory.h"
#include "zyn/core/TimeStampedObject.h"
#include "zyn/scene/IBaseGeometryInst.h"
#include "zyn/scene/RenderTree.h"
#include "zyn/transformers/Transformer.h"

namespace ZYN {

class MeshLight;

// The common part of both kinds of instances. An instance owns one render-tree node for each place
// at which it stands in the scene; a node never outlives its instance.
class BaseGeometryInst : public TimeStampedObject,
                         public virtual IBaseGeometryInst,
                         public LibraryAllocated {
public:
    BaseGeometryInst();
    ~BaseGeometryInst() override;

    void setUserFlag(bool flag) override { mbUserFlag = flag; }
    void setTransformer(const Ref<ITransformer>& transformer) override;
    Ref<ITransformer> getTransformer() const override;
    void getBounds(float* minX, float* minY, float* minZ, float* maxX, float* maxY,
                   float* maxZ) override;
    void setUserData(uint64_t data) override { mnUserData = data; }
    uint64_t getUserData() const override { return mnUserData; }

    // True when a shader below started or stopped to emit light since the last call.
    virtual bool checkAndClearShaderChanges();

    // Hands every emissive triangle below to the light.
    virtual void addToMeshLight(MeshLight* light);

    virtual void ensureLoaded() = 0;

    // True when anything that shapes or places what is below changed after the stamp.
    virtual bool isModifiedSince(uint32_t stamp) const = 0;

    RenderTree* getFirstNode() const { return mNodes.front().get(); }
    const std::vector<Ref<RenderTree>>& getNodes() const { return mNodes; }
    void addNode(const Ref<RenderTree>& node) { mNodes.push_back(node); }
    void removeNode(const RenderTree* node);

    // The transformer without a count.
    const Transformer* getOwnTransformer() const { return mpTransformer.get(); }

private:
    std::vector<Ref<RenderTree>> mNodes; // never empty
    Ref<Transformer> mpTransformer;
    bool mbUserFlag = true;
    uint64_t mnUserData = 0;
};

} // namespace ZYN
