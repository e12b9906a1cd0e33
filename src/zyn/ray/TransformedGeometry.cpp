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

} // namespace ZYN
