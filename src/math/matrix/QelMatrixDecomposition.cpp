// Reads positions, angles, quaternions and scales from matrices.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelSSEVector.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelQuaternion.h"

namespace {

constexpr float kHalfPi = std::numbers::pi_v<float> / 2;

QelVector3 Column(const QelSSEMatrix& m, int column) { return ToVector3(m.columns[column]); }

// A singular matrix is returned as it is.
QelSSEMatrix InverseOrIdentity(const QelSSEMatrix& m) {
    return AffineInverse(m).value_or(QelSSEMatrix::Identity());
}

} // namespace

// Reads back what ToMatrix builds from a position: m[2] is -sin y, m[6] and m[10] are -sin x and
// cos x times cos y, and m[1] and m[0] hold the same for z. The axes must have unit length, so any
// scale has to come out first.
QelPositionRecord ToPosition(const QelSSEMatrix& m) {
    QelPositionRecord position = {m[12], m[13], m[14], 0, 0, 0};
    // Rounding can push m[2] slightly past 1, where asin gives NaN, hence the clamp.
    const float y = -std::asin(std::clamp(m[2], -1.0f, 1.0f));
    const float C = std::cos(y);
    position.yAngle = QelRadToDeg(y);
    // Within about 0.3 degrees of a right angle the four elements below are mostly rounding error.
    // In that case xAngle keeps its initial 0.
    if (std::fabs(C) > 0.005) {
        position.xAngle = QelRadToDeg(std::atan2(-m[6] / C, m[10] / C));
        position.zAngle = QelRadToDeg(std::atan2(-m[1] / C, m[0] / C));
    } else {
        // Gimbal lock: the x and z angles do the same here, so z gets everything.
        position.zAngle = QelRadToDeg(std::atan2(m[4], m[5]));
    }
    QEL_ASSERT(!QEL_BAD_FLOAT(position.yAngle), "The matrix gives an invalid angle about y");
    QEL_ASSERT(!QEL_BAD_FLOAT(position.xAngle), "The matrix gives an invalid angle about x");
    QEL_ASSERT(!QEL_BAD_FLOAT(position.zAngle), "The matrix gives an invalid angle about z");
    return position;
}

QelSSEMatrix ToMatrix(const QelQuat& q) {
    const auto [w, x, y, z] = Normalized(q);
    return FromAxes({1 - 2 * (y * y + z * z), 2 * (x * y - w * z), 2 * (x * z + w * y)},
                    {2 * (x * y + w * z), 1 - 2 * (x * x + z * z), 2 * (y * z - w * x)},
                    {2 * (x * z - w * y), 2 * (y * z + w * x), 1 - 2 * (x * x + y * y)});
}

// Needs a pure rotation, which may be multiplied as a whole by a positive m[15].
QelQuat ToQuat(const QelSSEMatrix& m) {
    // The largest of the four values is the safest divisor, hence four cases.
    const auto root = [&m](float sum) { return std::sqrt(static_cast<double>(sum) + m[15]); };
    const float xx = m[0], yy = m[5], zz = m[10];
    double w, x, y, z;
    if (xx + yy + zz >= 0) {
        // For m[15] = 1, s is 2w and m[9] - m[6] is 4wx, so multiplying by r = 1 / 4w leaves x.
        const double s = root(xx + yy + zz), r = 0.5 / s;
        w = s / 2, x = (m[9] - m[6]) * r, y = (m[2] - m[8]) * r, z = (m[4] - m[1]) * r;
    } else if (xx >= yy && xx >= zz) {
        // Half a turn about x has the diagonal 1, -1, -1: s = sqrt(3 + 1) = 2, so x is 1 and w
        // comes out as 0 without being a divisor.
        const double s = root(xx - (yy + zz)), r = 0.5 / s;
        x = s / 2, y = (m[4] + m[1]) * r, z = (m[8] + m[2]) * r, w = (m[9] - m[6]) * r;
    } else if (yy >= zz) {
        const double s = root(yy - (zz + xx)), r = 0.5 / s;
        y = s / 2, z = (m[9] + m[6]) * r, x = (m[4] + m[1]) * r, w = (m[2] - m[8]) * r;
    } else {
        const double s = root(zz - (xx + yy)), r = 0.5 / s;
        z = s / 2, x = (m[8] + m[2]) * r, y = (m[9] + m[6]) * r, w = (m[4] - m[1]) * r;
    }
    const QelQuat q = {static_cast<float>(w), static_cast<float>(x), static_cast<float>(y),
                       static_cast<float>(z)};
    // A factor k on the whole matrix comes through the formulas as sqrt(k), which is divided out
    // here.
    return m[15] == 1 ? q : static_cast<float>(1 / std::sqrt(double{m[15]})) * q;
}

QelVector3 ScaleOf(const QelSSEMatrix& m) {
    return {Length(Column(m, 0)), Length(Column(m, 1)), Length(Column(m, 2))};
}

QelSSEMatrix WithoutTranslation(const QelSSEMatrix& m) {
    return {{m.columns[0], m.columns[1], m.columns[2], float4(0, 0, 0, m[15])}};
}

// The axes are normalized one by one, so shear and mirroring remain, as does the translation. An
// axis too short to have a direction becomes the matching unit axis.
QelSSEMatrix WithoutScale(const QelSSEMatrix& m) {
    constexpr float kShortest = 1e-16f; // squared
    constexpr QelSSEMatrix kAxes = QelSSEMatrix::Identity();
    QelSSEMatrix rigid = m;
    for (int axis = 0; axis < 3; ++axis)
        rigid.columns[axis] =
            TryNormalize(m.columns[axis], kShortest).value_or(kAxes.columns[axis]);
    return rigid;
}

QelSSEMatrix RotationOf(const QelSSEMatrix& m, const QelVector3& scale) {
    return WithoutTranslation(m * InverseOrIdentity(Scaling(scale)));
}

// Cross products of the columns are the inverse transpose times the determinant, so a matrix
// flattened along one axis still gives a normal. The results don't have unit length: a scale of
// (2, 1, 1) gives (0.25, 0.5, 0.5).
QelSSEMatrix NormalMatrixOf(const QelSSEMatrix& m) {
    const QelVector3 scale = ScaleOf(m);
    const float longest = std::max({scale.x, scale.y, scale.z});
    if (longest == 0) return QelSSEMatrix::Identity();
    const QelVector3 x = Column(m, 0) / longest, y = Column(m, 1) / longest,
                     z = Column(m, 2) / longest;
    const float side = IsMirroring(m) ? -1.0f : 1.0f;
    return FromAxes(side * Cross(y, z), side * Cross(z, x), side * Cross(x, y));
}

// Unless a scale factor is 0, m equals remainder * toPivot * rotation * scale * inverse of
// toPivot. The turn and scale leave the pivot in place, so the remainder holds how far m moves it:
// for a pivot at x = 1 and a scale of 2, turned maps x to 2x - 1 and the remainder adds 1.
QelPivotParts DecomposeAbout(const QelPositionRecord& pivot, const QelSSEMatrix& m) {
    const QelSSEMatrix toPivot = ToMatrix(pivot);
    const QelVector3 scale = ScaleOf(m);
    const QelSSEMatrix rotation = RotationOf(m);
    const QelSSEMatrix turned = toPivot * rotation * Scaling(scale) * InverseOrIdentity(toPivot);
    return {m * InverseOrIdentity(turned), rotation, scale};
}

QelTransformParts PartsAbout(const QelVector3& pivot, const QelSSEMatrix& m) {
    const QelPivotParts parts = DecomposeAbout({pivot.x, pivot.y, pivot.z, 0, 0, 0}, m);
    const QelPositionRecord turn = ToPosition(parts.rotation);
    return {TranslationOf(parts.remainder), {turn.xAngle, turn.yAngle, turn.zAngle}, parts.scale};
}

QelTransformParts PartsXYZ(const QelSSEMatrix& m) {
    const QelVector3 scale = ScaleOf(m);
    // Negating three axes makes a rotation of a mirroring, so that angles can describe it. The
    // floor of 0.0001 prevents a division by 0 for a flat axis.
    const float sign = IsMirroring(m) ? -1.0f : 1.0f;
    const float sx = sign * std::max(scale.x, 0.0001f);
    const float sy = sign * std::max(scale.y, 0.0001f);
    const float sz = sign * std::max(scale.z, 0.0001f);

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
    // cosY is still 0 if y was set to a right angle and at least about 0.014 otherwise, so this
    // test tells the two apart. At a right angle z is set to 0 and x takes the whole turn.
    const QelVector3 angles =
        std::fabs(cosY) > 0.01f ? QelVector3{std::atan2(-(m[9] / sz) / cosY, (m[10] / sz) / cosY),
                                             y, std::atan2(-(m[4] / sy) / cosY, (m[0] / sx) / cosY)}
                                : QelVector3{std::atan2(m[6] / sy, m[5] / sy), y, 0};
    return {TranslationOf(m), angles, scale};
}

std::optional<QelTransformParts> PartsZYX(const QelSSEMatrix& m) {
    if (m[15] == 0) return std::nullopt;
    QelSSEMatrix affine = m;
    for (float4& column : affine.columns)
        column = column / float4(m[15]);
    // The axes must be independent, or one would shrink to length 0 below and have no direction.
    if (Determinant3x3(affine) == 0) return std::nullopt;

    // Gram-Schmidt: each axis is made perpendicular to the ones before it.
    QelVector3 axes[3], scale;
    for (int i = 0; i < 3; ++i) {
        axes[i] = Column(affine, i);
        for (int j = 0; j < i; ++j)
            axes[i] -= Dot(axes[i], axes[j]) * axes[j];
        // Measured after the earlier axes are taken out, so shear doesn't count: columns (2, 0, 0)
        // and (1, 3, 0) give 2 and 3, where ScaleOf gives 3.16 for the second.
        scale[i] = Length(axes[i]);
        axes[i] = Normalized(axes[i]);
    }
    // Left-handed axes are no rotation. The scale changes sign along with them, so the product of
    // axis and factor stays the same.
    if (Dot(Cross(axes[0], axes[1]), axes[2]) < 0) {
        for (QelVector3& axis : axes)
            axis = -axis;
        scale = -scale;
    }

    const auto& [x, y, z] = axes;
    constexpr float kPole = 1e-6f;
    QelVector3 angles = {0, std::asin(std::clamp(-x.z, -1.0f, 1.0f)), 0};
    // Both values carry a factor cos y and vanish at the poles. There z stays 0 and x is read from
    // the second axis, with a sign that depends on the pole.
    if (std::hypot(x.x, x.y) > kPole) {
        angles.x = std::atan2(y.z, z.z);
        angles.z = std::atan2(x.y, x.x);
    } else {
        angles.x = std::atan2(x.z < 0 ? y.x : -y.x, y.y);
    }
    return QelTransformParts{TranslationOf(affine), angles, scale};
}

QelAppliedScale ApplyScaleFactors(const QelVector3& scale, const QelVector3& factors) {
    QelAppliedScale applied = {scale, factors};
    for (int axis = 0; axis < 3; ++axis) {
        float& factor = applied.factors[axis];
        factor = QelClampMinimum(factor);
        if (!(std::fabs(factor - 1) > 1e-9f)) continue;
        applied.scale[axis] = QelClampMinimum(factor * scale[axis]);
        // The clamp may have changed the product, so the factor is worked out again: old scale
        // times factor then gives the new scale.
        if (scale[axis] != 0) factor = applied.scale[axis] / scale[axis];
    }
    return applied;
}

QelPivotEditResult ComposePivotEdit(const QelPivotEdit& edit) {
    const QelAppliedScale applied = ApplyScaleFactors(edit.scale, edit.factors);
    const QelSSEMatrix own = edit.own * Scaling(edit.scale);
    const QelSSEMatrix change = edit.ownEdit * Scaling(applied.factors);
    const QelSSEMatrix toPivot = ToMatrix(edit.pivot), fromPivot = InverseOrIdentity(toPivot);

    QelPivotEditResult result;
    result.scale = applied.scale;
    result.position = ToPosition(edit.ownEdit * edit.own);
    if (edit.replace) {
        result.parent = edit.parent * edit.parentEdit;
        result.own = own * toPivot * change * fromPivot;
    } else {
        // Since own cancels its inverse, own * turned is the change, held between turn and
        // turnBack, applied after own. The pivot matrices then go around turned in the result.
        const QelSSEMatrix turned =
            InverseOrIdentity(own) * edit.turn * change * edit.turnBack * own;
        result.parent = edit.parent * edit.turn * edit.parentEdit * edit.turnBack;
        result.own = own * toPivot * turned * fromPivot;
    }
    return result;
}
