#pragma once

#include "zyn/transformers/ITransformer.h"

namespace ZYN {

// A fixed matrix. Sixteen floats are four rows, the translation last, unless transposed. scale,
// translate and rotate act before what the matrix did so far, in the object's own frame.
class IConstTransformer : public virtual ITransformer {
public:
    virtual void setMatrix(const float values[16], bool transposed) = 0;

    // The flag has the opposite sense of setMatrix's: true gives the rows as stored.
    virtual void getMatrix(float out[16], bool asStored) const = 0;

    virtual void setIdentity() = 0;
    virtual void invert() = 0;
    virtual void scale(float x, float y, float z) = 0;
    virtual void translate(float x, float y, float z) = 0;
    virtual void rotate(float degrees, float x, float y, float z) = 0;
    virtual void rotateQuaternion(float x, float y, float z, float w) = 0;
};

} // namespace ZYN
