#include "math/matrix/QelSSEMatrix.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/matrix/QelDoubleMatrix.h"
#include "math/matrix/QelMatrix.h"

namespace {

QelSSEMatrix FromColumns(const float4& x, const float4& y, const float4& z,
                         const float4& translation) {
    return {{x, y, z, translation}};
}

} // namespace

void QelSSEMatrixAssign(QelSSEMatrix* dst, const QelMatrix& src) {
    QelSSEMatrixCopyFloats(dst, src.m);
}

void QelSSEMatrixCopyFloats(float* dst, const QelSSEMatrix& src) {
    std::copy_n(src.Data(), 16, dst);
}

void QelSSEMatrixCopyFloats(QelSSEMatrix* dst, const float* src) {
    std::copy_n(src, 16, dst->Data());
}

void QelSSEMatrixToMatrix(QelMatrix* dst, const QelSSEMatrix& src) {
    QelSSEMatrixCopyFloats(dst->m, src);
}

void QelSSEMatrixFromDoubles(QelSSEMatrix* dst, const double* src) {
    for (int i = 0; i < 16; ++i)
        (*dst)[i] = static_cast<float>(src[i]);
}

void QelSSEMatrixToDoubles(double* dst, const QelSSEMatrix& src) {
    std::copy_n(src.Data(), 16, dst);
}

void QelSSEMatrixCopyOrTranspose(QelSSEMatrix* dst, const QelSSEMatrix& src, bool transpose) {
    __m128 c0 = src.columns[0], c1 = src.columns[1], c2 = src.columns[2], c3 = src.columns[3];
    if (transpose) _MM_TRANSPOSE4_PS(c0, c1, c2, c3);
    *dst = FromColumns(c0, c1, c2, c3);
}

void QelSSEMatrixFromPosition(QelSSEMatrix* dst, const QelPositionRecord& position) {
    QelMatrix m;
    QelPositionToMatrix(position, &m);
    QelSSEMatrixAssign(dst, m);
}

void QelSSEMatrixToPosition(QelPositionRecord* position, const QelSSEMatrix& m) {
    constexpr float kThreshold = 1e-16f;
    const QelSSEMatrix axes = QelSSEMatrix::Identity();
    QelSSEMatrix rigid = m;
    for (int axis = 0; axis < 3; ++axis)
        QelSSENormalize(m.columns[axis], &rigid.columns[axis], &axes.columns[axis], kThreshold);

    QelMatrix plain;
    QelSSEMatrixToMatrix(&plain, rigid);
    QelMatrixToPosition(plain, position);
}

void QelSSEMatrixDecompose(const QelMatrix& m, const QelVector3& pivot, float4* translation,
                           float4* angles, float4* scale) {
    const QelPositionRecord pivotPosition = {pivot.x, pivot.y, pivot.z, 0, 0, 0};
    QelMatrix remainder, rotation;
    QelVector3 lengths;
    QelMatrixDecompose(m, pivotPosition, &remainder, &rotation, &lengths);

    QelPositionRecord position;
    QelMatrixToPosition(remainder, &position);
    *translation = float4(position.x, position.y, position.z, 0);
    QelMatrixToPosition(rotation, &position);
    *angles = float4(position.xAngle, position.yAngle, position.zAngle, 0);
    *scale = float4(lengths.x, lengths.y, lengths.z, 0);
}

void QelSSEMatrixDecomposeSSE(const QelSSEMatrix& m, const QelVector3& pivot, float4* translation,
                              float4* angles, float4* scale) {
    QelMatrix plain;
    QelSSEMatrixToMatrix(&plain, m);
    QelSSEMatrixDecompose(plain, pivot, translation, angles, scale);
}

void QelSSEMatrixMultiply(QelSSEMatrix* out, std::initializer_list<const QelSSEMatrix*> operands) {
    constexpr ptrdiff_t kMaxOperands = 32;
    if (!out) {
        QEL_ASSERT(false, "NULL argument for matrix product result ptr! -Vosk");
        return;
    }

    const auto first = operands.begin();
    auto last = std::find(first, operands.end(), nullptr);
    last = first + std::min(last - first, kMaxOperands);
    if (first == last) {
        QEL_ASSERT(false, "Improper usage of a SSE Matrix multiplication function! -Vosk");
        return;
    }

    QelSSEMatrix product = **--last;
    while (last != first)
        product = **--last * product;
    *out = product;
}

bool QelSSEMatrixInvertDouble(QelSSEMatrix* dst, const QelSSEMatrix& src, double epsilon) {
    double wide[16], inverse[16];
    QelSSEMatrixToDoubles(wide, src);
    const bool ok = QelMatrixDoubleInvert(wide, inverse, epsilon);
    QEL_ASSERT(ok, "Failed to invert matrix with double precision!");
    if (ok) QelSSEMatrixFromDoubles(dst, inverse);
    return ok;
}

bool QelSSEMatrixProjection(QelSSEMatrix* dst, float left, float right, float bottom, float top,
                            float near, float far, bool ortho) {
    QelMatrix projection;
    if (!QelMatrixProjection(&projection, left, right, bottom, top, near, far, ortho)) return false;
    QelSSEMatrixAssign(dst, projection);
    return true;
}

void QelSSEMatrixRotation(QelSSEMatrix* out, float degrees, const float4& axis) {
    float4 unit = axis;
    *out = QelSSEMatrix::Identity();
    if (unit.w != 0) {
        QEL_ASSERT(false, "Bad Direction Vector! -Vosk");
        return;
    }
    if (!QelSSENormalize(unit, &unit)) {
        QEL_ASSERT(false, "Bad Direction Vector! -Vosk");
        return;
    }

    const double radians = degrees * static_cast<double>(kQelDegreesToRadians);
    const double c = std::cos(radians), s = std::sin(radians), t = 1 - c;
    const double x = unit.x, y = unit.y, z = unit.z;
    const double turned[3][3] = {{x * x * t + c, x * y * t + s * z, x * z * t - s * y},
                                 {x * y * t - s * z, y * y * t + c, y * z * t + s * x},
                                 {x * z * t + s * y, y * z * t - s * x, z * z * t + c}};
    for (int column = 0; column < 3; ++column)
        for (int row = 0; row < 3; ++row)
            out->columns[column][row] = static_cast<float>(turned[column][row]);
}

bool QelSSEMatrixRotationAboutLine(QelSSEMatrix* out, float degrees, const float4& linePoint,
                                   const float4& lineDirection) {
    constexpr float kTolerance = 1e-4f;
    const float4 point = linePoint;
    if (!(std::fabs(point.w - 1) < kTolerance))
        QelAssertFailed(QEL_SOURCE_POSITION, "[ fabs(iLinePoint.w - 1.0f) < 1.0e-4f ]",
                        "Not a point!");
    if (!(std::fabs(lineDirection.w) < kTolerance))
        QelAssertFailed(QEL_SOURCE_POSITION, "[ fabs(iLineVector.w ) < 1.0e-4f ]", "Not a vector!");
    float4 direction;
    const bool hasDirection = QelSSENormalize(lineDirection, &direction);
    *out = QelSSEMatrix::Identity();
    if (!hasDirection) return false;
    if (QEL_BAD_FLOAT(point.x + point.y + point.z)) {
        QEL_ASSERT(false, "Cannot invert toRotationCoordSystem matrix");
        return false;
    }

    direction.w = 0;
    QelSSEMatrix rotation;
    QelSSEMatrixRotation(&rotation, degrees, direction);
    *out = QelSSEMatrix::Translation(point.x, point.y, point.z) *
           (rotation * QelSSEMatrix::Translation(-point.x, -point.y, -point.z));
    return true;
}

void QelSSEMatrixSceneUp(QelSSEMatrix* out, uint32_t upAxis) {
    *out = QelSSEMatrix::Identity();
    if (upAxis == 0) // y up: a quarter turn about x takes z to y
        *out = FromColumns({1, 0, 0, 0}, {0, 0, -1, 0}, {0, 1, 0, 0}, {0, 0, 0, 1});
}

void QelSSEMatrixSceneUpInverse(QelSSEMatrix* out, uint32_t upAxis) {
    *out = QelSSEMatrix::Identity();
    if (upAxis == 1) // z up: a quarter turn about x takes y to z
        *out = FromColumns({1, 0, 0, 0}, {0, 0, 1, 0}, {0, -1, 0, 0}, {0, 0, 0, 1});
}

void QelSSEMatrixLookAt(QelSSEMatrix* out, const float4& start, const float4& target,
                        const float4& up) {
    constexpr float kShortest = 1e-16f;      // squared
    constexpr float kSmallestAngle = 1e-10f; // squared, in radians
    const float4 eye = start;
    float4 back, upward;
    const bool hasView = QelSSENormalize(start - target, &back, nullptr, kShortest);
    const bool hasUp = QelSSENormalize(up, &upward, nullptr, kShortest);
    *out = QelSSEMatrix::Identity();
    if (!hasView) {
        QEL_ASSERT(false, "Bad Input Vector! -Vosk");
        return;
    }
    if (!hasUp) {
        QEL_ASSERT(false, "Bad Input Vector! -Vosk");
        return;
    }

    float4 side, top;
    if (!QelSSENormalize(Cross(upward, back), &side, nullptr, kSmallestAngle))
        QelSSEPerpendicularBasis(back, &side, &top); // up is parallel to the view
    top = QelSSENormalizedOrZero(Cross(back, side));
    *out =
        QelSSEMatrix::Translation(eye.x, eye.y, eye.z) * FromColumns(side, top, back, {0, 0, 0, 1});
}

bool QelSSEMatrixRectToRect(QelSSEMatrix* out, const QelRect& from, const QelRect& to) {
    // In double precision, which holds every difference of two pixel positions.
    const double fromWidth = double(from.right) - from.left;
    const double fromHeight = double(from.bottom) - from.top;
    const double toWidth = double(to.right) - to.left;
    const double toHeight = double(to.bottom) - to.top;
    if (fromWidth == 0 || fromHeight == 0 || toWidth == 0 || toHeight == 0) return false;

    const double sx = toWidth / fromWidth, sy = toHeight / fromHeight;
    *out = QelSSEMatrix::Scaling(static_cast<float>(sx), static_cast<float>(sy), 1);
    (*out)[12] = static_cast<float>(to.left - from.left * sx);
    (*out)[13] = static_cast<float>(to.top - from.top * sy);
    return true;
}
