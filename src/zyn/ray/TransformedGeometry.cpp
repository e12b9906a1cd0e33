#include "zyn/ray/TransformedGeometry.h"

#include "zyn/core/parameters/StreamDesc.h"
#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/ray/FaceFlag.h"

namespace ZYN {

void TransformedGeometry::countSplitPrimitives(int, float, float, float, uint32_t* below,
                                               uint32_t* above) const {
    *below = *above = 0;
}

uint32_t TransformedGeometry::getFaceFlags(uint32_t face) const {
    const StreamDesc* flags = getFaceStream(FACE_FLAGS);
    // All flags are in the first byte, whatever the stream's type.
    return flags && flags->isValid() ? *static_cast<const uint8_t*>(flags->at(face))
                                     : kDefaultFaceFlags;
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
