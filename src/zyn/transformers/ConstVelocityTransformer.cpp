#include "zyn/transformers/ConstVelocityTransformer.h"

namespace ZYN {

Matrix4 ConstVelocityTransformer::getMatrixAtTime(float time) const {
    Matrix4 matrix = mMatrix;
    const float4 moved = transformDirection(mVelocity * time, mMatrix);
    matrix[3] += {moved.x, moved.y, moved.z, 0};
    return matrix;
}

Matrix4 ConstVelocityTransformer::getInverse(float time) const {
    Matrix4 inverse = Matrix4::identity();
    ZYN::invert(getMatrixAtTime(time), &inverse);
    return inverse;
}

BBox ConstVelocityTransformer::transformBBox(const BBox& box, float time) const {
    BBox transformed;
    BBox::transform(box, &transformed, getMatrixAtTime(time));
    return transformed;
}

} // namespace ZYN
