// Positions, angles, quaternions and scales read back from matrices.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelQuaternion.h"

namespace {

QelVector3 Column(const QelMatrix& m, int column) {
    return {m[4 * column], m[4 * column + 1], m[4 * column + 2]};
}

template <bool kReport>
void ReadPosition(const QelMatrix& m, QelPositionRecord* position) {
    position->yAngle = -std::asin(std::clamp(m[2], -1.0f, 1.0f));
    const float C = std::cos(position->yAngle);
    if constexpr (kReport) {
        QEL_ASSERT(!QEL_BAD_FLOAT(position->yAngle),
                   "Invalid yAngle value, bad input matrix? -Vosk");
        QEL_ASSERT(!QEL_BAD_FLOAT(C), "Invalid cosine value, bad input matrix? -Vosk");
    }
    position->yAngle = QelRadToDeg(position->yAngle);
    if (std::fabs(C) > 0.005) {
        position->xAngle = QelRadToDeg(std::atan2(-m[6] / C, m[10] / C));
        if constexpr (kReport) {
            QEL_ASSERT(!QEL_BAD_FLOAT(position->xAngle),
                       "Invalid xAngle value, bad input matrix? -Vosk");
        }
        position->zAngle = QelRadToDeg(std::atan2(-m[1] / C, m[0] / C));
    } else {
        // Turned so far about y, the x and z angles do the same; z gets it all.
        position->xAngle = 0;
        position->zAngle = QelRadToDeg(std::atan2(m[4], m[5]));
    }
    if constexpr (kReport) {
        QEL_ASSERT(!QEL_BAD_FLOAT(position->zAngle),
                   "Invalid zAngle value, bad input matrix? -Vosk");
    }
    position->x = m[12];
    position->y = m[13];
    position->z = m[14];
}

} // namespace

void QelMatrixToPosition(const QelMatrix& m, QelPositionRecord* position) {
    ReadPosition<true>(m, position);
}

void QelMatrixToAngles(const QelMatrix& m, QelVector3* t, QelVector3* degrees) {
    QelPositionRecord position;
    ReadPosition<false>(m, &position);
    *t = {position.x, position.y, position.z};
    *degrees = {position.xAngle, position.yAngle, position.zAngle};
}

void QelQuatToMatrix(const QelQuat& q, QelMatrix* out) {
    QelQuat unit = q;
    QelQuatNormalize(&unit);
    const auto [w, x, y, z] = unit;
    *out = {{1 - 2 * (y * y + z * z), 2 * (x * y - w * z), 2 * (x * z + w * y), 0, //
             2 * (x * y + w * z), 1 - 2 * (x * x + z * z), 2 * (y * z - w * x), 0, //
             2 * (x * z - w * y), 2 * (y * z + w * x), 1 - 2 * (x * x + y * y), 0, //
             0, 0, 0, 1}};
}

void QelMatrixToQuat(const QelMatrix& m, QelQuat* out) {
    // Divides by the largest of the four values, which is why there are four ways.
    const auto root = [&m](float sum) { return std::sqrt(static_cast<double>(sum) + m[15]); };
    const float xx = m[0], yy = m[5], zz = m[10];
    double w, x, y, z;
    if (xx + yy + zz >= 0) {
        const double s = root(xx + yy + zz), r = 0.5 / s;
        w = s / 2, x = (m[9] - m[6]) * r, y = (m[2] - m[8]) * r, z = (m[4] - m[1]) * r;
    } else if (xx >= yy && xx >= zz) {
        const double s = root(xx - (yy + zz)), r = 0.5 / s;
        x = s / 2, y = (m[4] + m[1]) * r, z = (m[8] + m[2]) * r, w = (m[9] - m[6]) * r;
    } else if (yy >= zz) {
        const double s = root(yy - (zz + xx)), r = 0.5 / s;
        y = s / 2, z = (m[9] + m[6]) * r, x = (m[4] + m[1]) * r, w = (m[2] - m[8]) * r;
    } else {
        const double s = root(zz - (xx + yy)), r = 0.5 / s;
        z = s / 2, x = (m[8] + m[2]) * r, y = (m[9] + m[6]) * r, w = (m[4] - m[1]) * r;
    }
    *out = {static_cast<float>(w), static_cast<float>(x), static_cast<float>(y),
            static_cast<float>(z)};
    if (m[15] != 1) QelQuatScale(*out, static_cast<float>(1 / std::sqrt(double{m[15]})), out);
}

void QelMatrixColumnLengths(const QelMatrix& m, QelVector3* out) {
    *out = {QelVectorLength(Column(m, 0)), QelVectorLength(Column(m, 1)),
            QelVectorLength(Column(m, 2))};
}

void QelMatrixRotationPart(QelMatrix* out, const QelMatrix& m, const QelVector3* scales) {
    QelVector3 s;
    QelMatrixColumnLengths(m, &s);
    if (scales) s = *scales;
    QelMatrix scale;
    QelMatrixMakeScale(s, &scale);
    QelMatrixInvertInPlace(&scale);
    QelMatrixMultiplyList(out, m, scale);
    QelMatrixClearTranslation(out);
}

void QelMatrixRotationAngles(QelPositionRecord* out, const QelMatrix& m, const QelVector3* scales) {
    QelMatrix rotation;
    QelMatrixRotationPart(&rotation, m, scales);
    QelMatrixToPosition(rotation, out);
}

void QelMatrixDecompose(const QelMatrix& m, const QelPositionRecord& pivot, QelMatrix* remainder,
                        QelMatrix* rotation, QelVector3* scale) {
    QelMatrix toPivot, fromPivot, axes = m;
    QelPositionToMatrix(pivot, &toPivot);
    QelMatrixInvert(toPivot, &fromPivot);
    QelMatrixClearTranslation(&axes);
    QelMatrixColumnLengths(axes, scale);

    QelMatrix turn, stretch, turned;
    QelMatrixRotationPart(&turn, axes);
    QelMatrixMakeScale(*scale, &stretch);
    QelMatrixMultiplyList(&turned, toPivot, turn, stretch, fromPivot);
    QelMatrixInvertInPlace(&turned);
    QelMatrixMultiplyList(remainder, m, turned);
    *rotation = turn;
}

bool QelMatrixToTranslationAnglesScale(const QelMatrix& m, QelVector3* t, QelVector3* radians,
                                       QelVector3* scale) {
    QelMatrixColumnLengths(m, scale);
    const float sign = QelMatrixDeterminant3x3(m) < 0 ? -1.0f : 1.0f;
    const float sx = sign * std::max(scale->x, 0.0001f);
    const float sy = sign * std::max(scale->y, 0.0001f);
    const float sz = sign * std::max(scale->z, 0.0001f);

    constexpr float kHalfPi = std::numbers::pi_v<float> / 2;
    const float sinY = m[8] / sz;
    float y, cosY = 0;
    if (sinY >= 0.9999f) {
        y = kHalfPi;
    } else if (sinY <= -0.9999f) {
        y = -kHalfPi;
    } else {
        y = std::asin(sinY);
        cosY = std::cos(y);
    }
    if (std::fabs(cosY) > 0.01f) {
        *radians = {std::atan2(-(m[9] / sz) / cosY, (m[10] / sz) / cosY), y,
                    std::atan2(-(m[4] / sy) / cosY, (m[0] / sx) / cosY)};
    } else {
        *radians = {std::atan2(m[6] / sy, m[5] / sy), y, 0};
    }
    *t = Column(m, 3);
    return true;
}

bool QelMatrixDecomposeFull(const QelMatrix& m, QelVector3* t, QelVector3* radians,
                            QelVector3* scale) {
    if (m[15] == 0) return false;
    QelMatrix affine;
    QelMatrixScaleElements(m, 1 / m[15], &affine);
    if (QelMatrixDeterminant3x3(affine) == 0) return false;

    // Gram-Schmidt: each axis loses what it has in common with the ones before it.
    QelVector3 axes[3];
    for (int i = 0; i < 3; ++i) {
        axes[i] = Column(affine, i);
        for (int j = 0; j < i; ++j) {
            QelVectorWeightedSum(axes[i], axes[j], &axes[i], 1, -QelVectorDot(axes[i], axes[j]));
        }
        (*scale)[i] = QelVectorLength(axes[i]);
        QelVectorNormalizeExact(&axes[i]);
    }
    QelVector3 normal;
    QelVectorCrossProduct(axes[0], axes[1], &normal);
    if (QelVectorDot(normal, axes[2]) < 0) {
        for (QelVector3& axis : axes)
            QelVectorNegate(&axis);
        QelVectorNegate(scale);
    }

    const auto& [x, y, z] = axes;
    radians->y = std::asin(std::clamp(-x.z, -1.0f, 1.0f));
    constexpr float kPole = 1e-6f;
    if (std::hypot(x.x, x.y) > kPole) {
        radians->x = std::atan2(y.z, z.z);
        radians->z = std::atan2(x.y, x.x);
    } else {
        radians->x = std::atan2(x.z < 0 ? y.x : -y.x, y.y);
        radians->z = 0;
    }
    *t = Column(affine, 3);
    return true;
}

void QelClampScaleFactors(QelVector3* out, const QelVector3& in, QelVector3* factors) {
    constexpr float kSmallest = 0.001f;
    for (int axis = 0; axis < 3; ++axis) {
        const float old = in[axis];
        float& factor = (*factors)[axis];
        QelClampMinimum(&factor);
        (*out)[axis] = old;
        if (!(std::fabs(factor - 1) > 1e-9f)) continue;
        (*out)[axis] = std::max(factor * old, kSmallest);
        if (old != 0) factor = (*out)[axis] / old;
    }
}

void QelMatrixComposePivotEdit(const QelMatrix& g0, const QelMatrix& g1, const QelVector3& scale,
                               const QelMatrix& g3, const QelMatrix& g4, const QelVector3& factors,
                               const QelMatrix& g6, const QelMatrix& g7,
                               const QelPositionRecord& position, bool replace, QelMatrix* out1,
                               QelMatrix* out2, QelVector3* outScale,
                               QelPositionRecord* outPosition) {
    QelMatrix a, b, stretch, toPivot, fromPivot;
    QelMatrixMakeScale(scale, &stretch);
    QelMatrixMultiplyList(&a, g1, stretch);

    QelVector3 applied = factors;
    QelClampScaleFactors(outScale, scale, &applied);
    QelMatrixMakeScale(applied, &stretch);
    QelMatrixMultiplyList(&b, g4, stretch);

    if (outPosition) {
        QelMatrix placed;
        QelMatrixMultiplyList(&placed, g4, g1);
        QelMatrixToPosition(placed, outPosition);
    }
    QelPositionToMatrix(position, &toPivot);
    QelMatrixInvert(toPivot, &fromPivot);
    QelMatrix edit = b, moved;
    if (!replace) {
        QelMatrix fromA;
        QelMatrixInvert(a, &fromA);
        QelMatrixMultiplyList(&edit, fromA, g6, b, g7, a);
    }
    QelMatrixMultiplyList(&moved, a, toPivot, edit, fromPivot);
    if (replace) {
        QelMatrixMultiplyList(out1, g0, g3);
    } else {
        QelMatrixMultiplyList(out1, g0, g6, g3, g7);
    }
    *out2 = moved;
}
