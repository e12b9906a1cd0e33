/*
 * Derives a matrix for normals by inversion, or from cross products if that fails.
 */
#include "zyn/math/Matrix4.h"

namespace ZYN {

Matrix4 normalMatrix(const Matrix4& m) {
    Matrix4 normals = Matrix4::identity();
    if (const std::optional<QelSSEMatrix> inverse = Inverse(m)) {
        normals = Transposed(*inverse);
        // Transposing moves the inverse's translation into these lanes: a shift by 5 leaves -5.
        for (int i = 0; i < 3; ++i)
            normals[i].w = 0;
    } else {
        for (int i = 0; i < 3; ++i)
            normals[i] = Cross(m[(i + 1) % 3], m[(i + 2) % 3]);
    }
    return normals;
}

} // namespace ZYN
