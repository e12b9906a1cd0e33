#pragma once

#include "zyn/transformers/IConstTransformer.h"
#include "zyn/transformers/Transformer.h"

namespace ZYN {

class ConstTransformer : public virtual IConstTransformer, public Transformer {
    ZYN_ASSET_TYPE(ConstTransformer, Transformer)

public:
    void setMatrix(const float values[16], bool transposed) override;
    void getMatrix(float out[16], bool asStored) const override;
    void setIdentity() override;
    void invert() override;
    void scale(float x, float y, float z) override;
    void translate(float x, float y, float z) override;
    void rotate(float degrees, float x, float y, float z) override;
    void rotateQuaternion(float x, float y, float z, float w) override;

    Matrix4 getMatrix(float) const override { return mMatrix; }
    void getMatrixArray(float* out, bool asStored) const override { getMatrix(out, asStored); }
    Matrix4 getInverse(float) const override { return mInverse; }
    BBox transformBBox(const BBox& box, float time) const override;
    bool isTimeDependent() const override { return false; }

    // Unlike the client's edits this doesn't count as a change.
    void setMatrixRows(const Matrix4& matrix);

protected:
    Matrix4 mMatrix = Matrix4::identity();

private:
    void edit(const Matrix4& matrix);
    void compose(const Matrix4& first);

    Matrix4 mInverse = Matrix4::identity(); // stays the identity for a matrix that has none
};

} // namespace ZYN
