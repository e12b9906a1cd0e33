#include "zyn/transformers/ConstVelocityTransformer.h"

namespace ZYN {

Matrix4 ConstVelocityTransformer::getMatrixAtTime(float time) const {
    Matrix4 matrix = mMatrix;
    const float4 moved = TransformDirection(mMatrix, mVelocity * time);
    matrix[3] += {moved.x, moved.y, moved.z, 0};
    return matrix;
}

Matrix4 ConstVelocityTransformer::getInverse(float time) const {
    return Inverse(getMatrixAtTime(time)).value_or(Matrix4::identity());
}

BBox ConstVelocityTransformer::transformBBox(const BBox& box, float time) const {
    return transformBox(getMatrixAtTime(time), box);
}

} // namespace ZYN
