#include "zyn/transformers/ConstTransformer.h"

#include <cmath>

namespace ZYN {

void ConstTransformer::setMatrix(const float values[16], bool transposed) {
    const Matrix4 matrix = Matrix4::fromArray(values);
    edit(transposed ? Matrix4(Transposed(matrix)) : matrix);
}

void ConstTransformer::getMatrix(float out[16], bool asStored) const {
    const Matrix4 matrix = asStored ? mMatrix : Matrix4(Transposed(mMatrix));
    matrix.toArray(out);
}

void ConstTransformer::setIdentity() { edit(Matrix4::identity()); }

void ConstTransformer::invert() {
    const Matrix4 old = mMatrix;
    edit(mInverse);
    mInverse = old;
}

void ConstTransformer::scale(float x, float y, float z) {
    compose({{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0, 0, 0, 1}}});
}

void ConstTransformer::translate(float x, float y, float z) {
    compose({{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, y, z, 1}}});
}

void ConstTransformer::rotate(float degrees, float x, float y, float z) {
    const float size = std::sqrt(x * x + y * y + z * z);
    const float half = degrees * (kPi / 360);
    const float s = std::sin(half) / size;
    rotateQuaternion(x * s, y * s, z * s, std::cos(half));
}

void ConstTransformer::rotateQuaternion(float x, float y, float z, float w) {
    const float size = std::sqrt(x * x + y * y + z * z + w * w);
    x /= size;
    y /= size;
    z /= size;
    w /= size;
    compose({{{1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w), 0},
              {2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w), 0},
              {2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y), 0},
              {0, 0, 0, 1}}});
}

BBox ConstTransformer::transformBBox(const BBox& box, float) const {
    return transformBox(mMatrix, box);
}

void ConstTransformer::setMatrixRows(const Matrix4& matrix) {
    mMatrix = matrix;
    mInverse = Inverse(matrix).value_or(Matrix4::identity());
}

void ConstTransformer::edit(const Matrix4& matrix) {
    setMatrixRows(matrix);
    markChanged();
}

// A rotation around no axis is no rotation.
void ConstTransformer::compose(const Matrix4& first) {
    if (IsFinite(first)) edit(mMatrix * first);
}

} // namespace ZYN
