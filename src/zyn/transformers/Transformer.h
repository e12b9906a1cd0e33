#pragma once

#include "zyn/core/objects/Asset.h"
#include "zyn/core/objects/TimeStampedObject.h"
#include "zyn/core/parameters/ParameterCollection.h"
#include "zyn/math/BBox.h"
#include "zyn/transformers/ITransformer.h"

namespace ZYN {

// The base of the transformers. Edits happen between renders, everything const also on render
// threads: an inverse has to be ready when the matrix is set.
class Transformer : public virtual ITransformer,
                    public Asset,
                    public TimeStampedObject,
                    public ParameterCollection {
    ZYN_ASSET_TYPE(Transformer, Asset)

public:
    void setChanged(bool changed) override { mbChanged = changed; }

    // The object's space to its parent's, at a time; 0 is the rest position.
    virtual Matrix4 getMatrix(float time) const = 0;

    // The rows one after another, or the columns. The base leaves the array alone.
    virtual void getMatrixArray(float* /*out*/, bool /*asStored*/) const {}

    virtual Matrix4 getInverse(float time) const = 0;
    virtual BBox transformBBox(const BBox& box, float time) const = 0;
    virtual bool isTimeDependent() const = 0;

protected:
    bool mbChanged = true;
};

} // namespace ZYN
