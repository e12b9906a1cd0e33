#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {

void TransformedGeometry::countSplitPrimitives(int, float, float, float, uint32_t* below,
                                               uint32_t* above) const {
    *below = *above = 0;
}

bool TransformedGeometry::setMatrix(const Matrix4& matrix) {
    Matrix4 inverse;
    if (!invert(matrix, &inverse)) return false;
    mMatrix = matrix;
    mInverse = inverse;
    mNormalMatrix = transpose(inverse);
    mInverseNormalMatrix = transpose(matrix);
    return true;
}

bool TransformedGeometry::isAround(const float4& point) const {
    const float4 p = transform(point, mInverse);
    return p.x >= 0 && p.x <= 1 && p.y >= 0 && p.y <= 1 && p.z >= 0 && p.z <= 1;
}

} // namespace ZYN
