#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {

void TransformedGeometry::countSplitPrimitives(int, float, float, float, uint32_t* below,
                                               uint32_t* above) const {
    *below = *above = 0;
}

bool TransformedGeometry::setMatrix(const Matrix4& matrix) {
    const std::optional<QelSSEMatrix> inverse = Inverse(matrix);
    if (!inverse) return false;
    mMatrix = matrix;
    mInverse = *inverse;
    mNormalMatrix = Transposed(*inverse);
    mbMirrored = Dot3(matrix[0], Cross(matrix[1], matrix[2])) < 0;
    return true;
}

bool TransformedGeometry::isAround(const float4& point) const {
    const float4 p = mInverse * point;
    return p.x >= 0 && p.x <= 1 && p.y >= 0 && p.y <= 1 && p.z >= 0 && p.z <= 1;
}

} // namespace ZYN
