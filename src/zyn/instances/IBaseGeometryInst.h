#pragma once

#include "zyn/core/objects/Ref.h"
#include "zyn/transformers/ITransformer.h"

namespace ZYN {

// A node of the scene: a geometry with its surface, or a group of nodes.
class IBaseGeometryInst : public virtual RefCountedObject {
public:
    virtual void setUserFlag(bool flag) = 0;

    // Null leaves the node where its group is.
    virtual void setTransformer(const Ref<ITransformer>& transformer) = 0;
    virtual Ref<ITransformer> getTransformer() const = 0;

    // The box of everything below, in the world. Loads and transforms geometry if necessary.
    virtual void getBounds(float* minX, float* minY, float* minZ, float* maxX, float* maxY,
                           float* maxZ) = 0;

    virtual void setUserData(uint64_t data) = 0;
    virtual uint64_t getUserData() const = 0;
};

} // namespace ZYN
