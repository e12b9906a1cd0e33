#include "zyn/math/Matrix4.h"

#include "math/matrix/QelSSEMatrixInvert.h"

namespace ZYN {

bool invert(const Matrix4& m, Matrix4* out) {
    QelSSEMatrix inverse;
    QelSSEMatrixInvert(&m[0].x, &inverse, 0); // its answer is about the scale; infinities tell more
    const Matrix4 result = Matrix4::fromArray(&inverse.columns[0].x);
    if (!isFinite(result)) return false;
    *out = result;
    return true;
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
