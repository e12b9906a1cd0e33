#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrix.h"

QelBoundingBox9 TransformBox(const QelSSEMatrix& m, const QelBoundingBox9& box) {
    QelVector3 centre;
    QelBoundingBox9 out;
    QelTransformBoundingBox(&centre, &out, box, m);
    return out;
}
QelRect TransformRect(const QelSSEMatrix& m, const QelRect& rect) {
    QelRect out;
    QelTransformRect(&out, m, rect);
    return out;
}
QelSSEMatrix Translation(const QelVector3& t) { return QelSSEMatrix::Translation(t.x, t.y, t.z); }
QelSSEMatrix Scaling(const QelVector3& s) { return QelSSEMatrix::Scaling(s.x, s.y, s.z); }

QelSSEMatrix RotationX(float radians) {
    const float c = std::cos(radians), s = std::sin(radians);
    return {{{1, 0, 0, 0}, {0, c, s, 0}, {0, -s, c, 0}, {0, 0, 0, 1}}};
}
QelSSEMatrix RotationY(float radians) {
    const float c = std::cos(radians), s = std::sin(radians);
    return {{{c, 0, -s, 0}, {0, 1, 0, 0}, {s, 0, c, 0}, {0, 0, 0, 1}}};
}
QelSSEMatrix RotationZ(float radians) {
    const float c = std::cos(radians), s = std::sin(radians);
    return {{{c, s, 0, 0}, {-s, c, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}
QelSSEMatrix RotationXYZ(const QelVector3& radians) {
    return RotationZ(radians.z) * RotationY(radians.y) * RotationX(radians.x);
}
QelSSEMatrix RotationAbout(const QelVector3& axis, float radians) {
    QelSSEMatrix out;
    QelSSEMatrixRotation(&out, QelRadToDeg(radians), ToDirection(axis));
    return out;
}
QelSSEMatrix RotationAboutLine(const QelVector3& point, const QelVector3& direction,
                               float radians) {
    return Translation(point) * RotationAbout(direction, radians) * Translation(-point);
}
QelSSEMatrix FromAxes(const QelVector3& x, const QelVector3& y, const QelVector3& z,
                      const QelVector3& translation) {
    return {{ToDirection(x), ToDirection(y), ToDirection(z), ToPoint(translation)}};
}
std::optional<QelSSEMatrix> OrthographicProjection(const QelViewVolume& v) {
    QelMatrix out;
    if (!QelMatrixProjection(&out, v.left, v.right, v.bottom, v.top, v.near, v.far, true))
        return std::nullopt;
    return out;
}
std::optional<QelSSEMatrix> PerspectiveProjection(const QelViewVolume& v) {
    QelMatrix out;
    if (!QelMatrixProjection(&out, v.left, v.right, v.bottom, v.top, v.near, v.far, false))
        return std::nullopt;
    return out;
}
QelSSEMatrix CameraToWorld(const QelVector3& eye, const QelVector3& target, const QelVector3& up) {
    QelSSEMatrix out;
    QelSSEMatrixLookAt(&out, ToPoint(eye), ToPoint(target), ToDirection(up));
    return out;
}
std::optional<QelSSEMatrix> RectToRect(const QelRect& from, const QelRect& to) {
    QelSSEMatrix out;
    if (!QelSSEMatrixRectToRect(&out, from, to)) return std::nullopt;
    return out;
}
QelSSEMatrix SceneUp(uint32_t upAxis) {
    QelSSEMatrix out;
    QelSSEMatrixSceneUp(&out, upAxis);
    return out;
}
QelSSEMatrix ToMatrix(const QelPositionRecord& position) {
    QelMatrix out;
    QelPositionToMatrix(position, &out);
    return out;
}
QelSSEMatrix ToMatrix(const QelQuat& q) {
    QelMatrix out;
    QelQuatToMatrix(q, &out);
    return out;
}
QelSSEMatrix ObjectTransform(const QelPositionRecord& position, const QelVector3& scale,
                             const QelBoundingBox9& box) {
    return ToMatrix(position) * Scaling(scale) *
           Translation({-box.xCentre, -box.yCentre, -box.zCentre});
}
QelVector3 ScaleOf(const QelSSEMatrix& m) {
    QelVector3 out;
    QelMatrixColumnLengths(m, &out);
    return out;
}
QelSSEMatrix WithoutTranslation(const QelSSEMatrix& m) {
    return {{m.columns[0], m.columns[1], m.columns[2], float4(0, 0, 0, m[15])}};
}
QelSSEMatrix WithoutScale(const QelSSEMatrix& m) {
    constexpr float kShortest = 1e-16f; // squared
    const QelSSEMatrix axes = QelSSEMatrix::Identity();
    QelSSEMatrix rigid = m;
    for (int axis = 0; axis < 3; ++axis)
        rigid.columns[axis] = TryNormalize(m.columns[axis], kShortest).value_or(axes.columns[axis]);
    return rigid;
}
QelSSEMatrix RotationOf(const QelSSEMatrix& m) { return RotationOf(m, ScaleOf(m)); }
QelSSEMatrix RotationOf(const QelSSEMatrix& m, const QelVector3& scale) {
    QelMatrix out;
    QelMatrixRotationPart(&out, m, &scale);
    return out;
}
QelSSEMatrix Transposed(const QelSSEMatrix& m) {
    QelSSEMatrix out;
    QelSSEMatrixCopyOrTranspose(&out, m, true);
    return out;
}
QelPositionRecord ToPosition(const QelSSEMatrix& m) {
    QelPositionRecord out;
    QelMatrixToPosition(m, &out);
    return out;
}
QelQuat ToQuat(const QelSSEMatrix& m) {
    QelQuat out;
    QelMatrixToQuat(m, &out);
    return out;
}
QelPivotParts DecomposeAbout(const QelPositionRecord& pivot, const QelSSEMatrix& m) {
    QelMatrix remainder, rotation;
    QelVector3 scale;
    QelMatrixDecompose(m, pivot, &remainder, &rotation, &scale);
    return {remainder, rotation, scale};
}
QelTransformParts PartsAbout(const QelVector3& pivot, const QelSSEMatrix& m) {
    float4 translation, angles, scale;
    QelSSEMatrixDecomposeSSE(m, pivot, &translation, &angles, &scale);
    return {ToVector3(translation), ToVector3(angles), ToVector3(scale)};
}
std::optional<QelSSEMatrix> AffineInverse(const QelSSEMatrix& m) {
    QelMatrix out = {};
    QelMatrixInverse(m, &out);
    if (out[15] == 0) return std::nullopt;
    return out;
}
bool IsFinite(const QelSSEMatrix& m) { return QelMatrixIsFinite(m); }
bool IsIdentity(const QelSSEMatrix& m) { return QelMatrixIsIdentity(m); }
bool IsZero(const QelSSEMatrix& m) { return QelMatrixIsZero(m); }
bool IsMirroring(const QelSSEMatrix& m) { return QelMatrixIsMirroring(m); }
float Determinant3x3(const QelSSEMatrix& m) { return QelMatrixDeterminant3x3(m); }
