#include "zyn/math/Matrix4.h"

namespace ZYN {

bool invert(const Matrix4& m, Matrix4* out) {
    const std::optional<QelSSEMatrix> inverse = Inverse(m);
    if (inverse) *out = *inverse;
    return inverse.has_value();
}

Matrix4 normalMatrix(const Matrix4& m) {
    Matrix4 normals = Matrix4::identity();
    if (invert(m, &normals)) {
        normals = transpose(normals);
        for (int i = 0; i < 3; ++i)
            normals[i].w = 0;
    } else {
        for (int i = 0; i < 3; ++i)
            normals[i] = Cross(m[(i + 1) % 3], m[(i + 2) % 3]);
    }
    return normals;
}

} // namespace ZYN
