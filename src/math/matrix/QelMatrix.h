// The engine's 4x4 transform. Matrices are column-major and points are column vectors: A * B in a
// comment means that B acts first. Angles are radians, except in position records. Outputs may be
// inputs. Nothing throws: a failed assertion is logged, and the result is what the function says.
//
// Several operations have more than one name or order of arguments; these are one operation.
#pragma once

#include <emmintrin.h>

#include <concepts>
#include <optional>

#include "math/float4.h"
#include "math/matrix/QelSSEMatrixInvert.h"
#include "records/QelBoundingBox9.h"
#include "records/QelTypes.h"

inline QelSSEMatrix::QelSSEMatrix(const QelMatrix& m)
    : columns{_mm_loadu_ps(m.m), _mm_loadu_ps(m.m + 4), _mm_loadu_ps(m.m + 8),
              _mm_loadu_ps(m.m + 12)} {}

inline QelSSEMatrix::operator QelMatrix() const {
    QelMatrix m;
    for (int c = 0; c < 4; ++c)
        _mm_storeu_ps(m.m + 4 * c, columns[c]);
    return m;
}

// ---- Points and directions. `m * v` on a float4 is the whole 4x4 product, without a division by w.

template <typename Matrix>
concept QelAnyMatrix = std::same_as<Matrix, QelMatrix> || std::same_as<Matrix, QelSSEMatrix>;

// With the translation; the projective row doesn't count.
inline QelVector3 TransformPoint(const QelAnyMatrix auto& m, const QelVector3& p) {
    return {m[0] * p.x + m[4] * p.y + m[8] * p.z + m[12],
            m[1] * p.x + m[5] * p.y + m[9] * p.z + m[13],
            m[2] * p.x + m[6] * p.y + m[10] * p.z + m[14]};
}

// Without the translation.
inline QelVector3 TransformDirection(const QelAnyMatrix auto& m, const QelVector3& v) {
    return {m[0] * v.x + m[4] * v.y + m[8] * v.z, m[1] * v.x + m[5] * v.y + m[9] * v.z,
            m[2] * v.x + m[6] * v.y + m[10] * v.z};
}

// The box around the transformed box. It starts out from +-1e8, so that nothing beyond that shows.
QelBoundingBox9 TransformBox(const QelSSEMatrix& m, const QelBoundingBox9& box);

// Transforms two opposite corners and puts the edges back into order, rounded to whole pixels.
QelRect TransformRect(const QelSSEMatrix& m, const QelRect& rect);

// ---- Builders

QelSSEMatrix Translation(const QelVector3& t);
QelSSEMatrix Scaling(const QelVector3& scale);

// Counter-clockwise when the axis points at the viewer.
QelSSEMatrix RotationX(float radians);
QelSSEMatrix RotationY(float radians);
QelSSEMatrix RotationZ(float radians);
// Rz * Ry * Rx
QelSSEMatrix RotationXYZ(const QelVector3& radians);
// An axis of any length. One without a direction is reported and gives the identity.
QelSSEMatrix RotationAbout(const QelVector3& axis, float radians);
// The same about a line that needn't pass through the origin.
QelSSEMatrix RotationAboutLine(const QelVector3& point, const QelVector3& direction,
                               float radians);

// The three vectors become the images of the axes.
QelSSEMatrix FromAxes(const QelVector3& x, const QelVector3& y, const QelVector3& z,
                      const QelVector3& translation = {0, 0, 0});

// The matrices of glOrtho and glFrustum. None, and a report, when two opposite planes are less than
// 1e-12 apart or an element isn't finite.
struct QelViewVolume {
    float left, right, bottom, top, near, far;
};
std::optional<QelSSEMatrix> OrthographicProjection(const QelViewVolume& volume);
std::optional<QelSSEMatrix> PerspectiveProjection(const QelViewVolume& volume);

// A camera at `eye` looks along its -z axis to `target`. The identity, and a report, when they are
// one point or `up` is zero. An `up` along the view counts as any other direction.
QelSSEMatrix CameraToWorld(const QelVector3& eye, const QelVector3& target, const QelVector3& up);

// Maps one rectangle onto another. None when either is empty.
std::optional<QelSSEMatrix> RectToRect(const QelRect& from, const QelRect& to);

// Turns a z-up model upright in a scene whose y axis points up; the identity in a z-up scene.
QelSSEMatrix SceneUp(uint32_t upAxis);

// The matrix of a position record: T * Rz(-zAngle) * Ry(yAngle) * Rx(-xAngle). The x and z angles
// turn the other way than the rotation builders. A field that isn't finite counts as 0.
QelSSEMatrix ToMatrix(const QelPositionRecord& position);

// Turns points by the conjugate of q: the layout is the transpose of the usual one. The scene's
// animation keys rely on it, and ToQuat reads the same layout.
QelSSEMatrix ToMatrix(const QelQuat& q);

// Scales about the centre of the box, then turns and moves by the position.
QelSSEMatrix ObjectTransform(const QelPositionRecord& position, const QelVector3& scale,
                             const QelBoundingBox9& box);

// ---- Inverses

// Of an affine matrix; the projective row doesn't count. None, and a report, when the matrix
// flattens space or the inverse isn't finite.
std::optional<QelSSEMatrix> AffineInverse(const QelSSEMatrix& m);
// Of any matrix: Inverse(m), in QelSSEMatrixInvert.h.

// ---- Parts

inline QelVector3 TranslationOf(const QelAnyMatrix auto& m) { return {m[12], m[13], m[14]}; }
QelVector3 ScaleOf(const QelSSEMatrix& m); // the lengths of the axes' images
QelSSEMatrix WithoutTranslation(const QelSSEMatrix& m);
QelSSEMatrix WithoutScale(const QelSSEMatrix& m); // an axis without length becomes the unit axis
// m without its translation and scale. `scale` is that of the object placement that made the
// matrix, when it is known.
QelSSEMatrix RotationOf(const QelSSEMatrix& m);
QelSSEMatrix RotationOf(const QelSSEMatrix& m, const QelVector3& scale);
QelSSEMatrix Transposed(const QelSSEMatrix& m);

// Translation and angles of a matrix without scale, as ToMatrix takes them.
QelPositionRecord ToPosition(const QelSSEMatrix& m);
QelQuat ToQuat(const QelSSEMatrix& m);

// m = remainder * P * rotation * Scaling(scale) * P^-1, with P the matrix of the pivot. For a pivot
// without angles at the origin the remainder is m's translation.
struct QelPivotParts {
    QelSSEMatrix remainder, rotation;
    QelVector3 scale;
};
QelPivotParts DecomposeAbout(const QelPositionRecord& pivot, const QelSSEMatrix& m);

// The same as plain values.
struct QelTransformParts {
    QelVector3 translation, degrees, scale;
};
QelTransformParts PartsAbout(const QelVector3& pivot, const QelSSEMatrix& m);

// ---- Tests

bool IsFinite(const QelSSEMatrix& m);
bool IsIdentity(const QelSSEMatrix& m); // each element within 1e-15
bool IsZero(const QelSSEMatrix& m);
bool IsMirroring(const QelSSEMatrix& m); // turns a right-handed frame into a left-handed one
float Determinant3x3(const QelSSEMatrix& m);

// ---- The old functions: set, copy and test

constexpr QelMatrix kQelIdentity = {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};

inline void QelMatrixIdentity(QelMatrix* m) { *m = kQelIdentity; }
inline void QelMatrixSetIdentity(QelMatrix* m) { *m = kQelIdentity; }

inline void QelMatrixCopy(const QelMatrix& source, QelMatrix* out) { *out = source; }
inline void QelMatrixAssign(const QelMatrix& source, QelMatrix* out) { *out = source; }
inline void QelMatrixCopyValues(const QelMatrix& source, QelMatrix* out) { *out = source; }

void QelMatrixFromDoubles(const double source[16], QelMatrix* out);
void QelMatrixToDoubles(const QelMatrix& source, double out[16]);

void QelMatrixTranspose(const QelMatrix& source, QelMatrix* out);
void QelMatrixGetColumn(const QelMatrix& m, float4* out, int column);

bool QelMatrixIsFinite(const QelMatrix& m);
bool QelMatrixIsIdentity(const QelMatrix& m);    // each element within 1e-15
bool QelMatrixIsIdentity3x3(const QelMatrix& m); // looks at the axes only
bool QelMatrixIsZero(const QelMatrix& m);
bool QelMatrixIsMirroring(const QelMatrix& m); // turns a right-handed frame into a left-handed one
float QelMatrixDistanceSquared(const QelMatrix& a, const QelMatrix& b);
float QelMatrixDeterminant3x3(const QelMatrix& m);

// Four lines on standard output, one for each row.
void QelMatrixPrint(const QelMatrix& m);

// ---- Products

// out = b * a: a acts first.
inline void QelMatrixMultiply(const QelMatrix& a, const QelMatrix& b, QelMatrix* out) {
    const __m128 b0 = _mm_loadu_ps(b.m), b1 = _mm_loadu_ps(b.m + 4);
    const __m128 b2 = _mm_loadu_ps(b.m + 8), b3 = _mm_loadu_ps(b.m + 12);
    for (int column = 0; column < 16; column += 4) {
        const __m128 v = _mm_loadu_ps(a.m + column);
        __m128 sum = _mm_mul_ps(_mm_shuffle_ps(v, v, _MM_SHUFFLE(0, 0, 0, 0)), b0);
        sum = _mm_add_ps(sum, _mm_mul_ps(_mm_shuffle_ps(v, v, _MM_SHUFFLE(1, 1, 1, 1)), b1));
        sum = _mm_add_ps(sum, _mm_mul_ps(_mm_shuffle_ps(v, v, _MM_SHUFFLE(2, 2, 2, 2)), b2));
        sum = _mm_add_ps(sum, _mm_mul_ps(_mm_shuffle_ps(v, v, _MM_SHUFFLE(3, 3, 3, 3)), b3));
        _mm_storeu_ps(out->m + column, sum);
    }
}
inline void QelMatrixProduct(const QelMatrix& a, const QelMatrix& b, QelMatrix* out) {
    QelMatrixMultiply(a, b, out);
}
inline void QelMatrixConcat(const QelMatrix& a, const QelMatrix& b, QelMatrix* out) {
    QelMatrixMultiply(a, b, out);
}
// a = b * a
inline void QelMatrixMultiplyInPlace(QelMatrix* a, const QelMatrix& b) {
    QelMatrixMultiply(*a, b, a);
}

// out = m1 * m2 * ... * mn: the last one acts first, the other way round than in
// QelMatrixMultiply. Written QelMatrixMultiplyList(&out, m1, m2, m3), without an end mark.
inline void QelMatrixMultiplyList(QelMatrix* out, const QelMatrix& m) { *out = m; }
template <typename... Matrices>
void QelMatrixMultiplyList(QelMatrix* out, const QelMatrix& first, const Matrices&... rest) {
    QelMatrix product;
    QelMatrixMultiplyList(&product, rest...);
    QelMatrixMultiply(product, first, out);
}

void QelMatrixApplyScale(const QelMatrix& m, const QelVector3& scale, QelMatrix* out);   // S * m
void QelMatrixApplyTranslation(const QelMatrix& m, const QelVector3& t, QelMatrix* out); // T * m
void QelMatrixScaleElements(const QelMatrix& m, float s, QelMatrix* out);

// ---- Builders

// Right-handed rotations about one axis.
void QelMatrixRotationX(QelMatrix* out, float radians);
void QelMatrixRotationY(QelMatrix* out, float radians);
void QelMatrixRotationZ(QelMatrix* out, float radians);
inline void QelMakeRotationX(float radians, QelMatrix* out) { QelMatrixRotationX(out, radians); }
inline void QelMakeRotationY(float radians, QelMatrix* out) { QelMatrixRotationY(out, radians); }
inline void QelMakeRotationZ(float radians, QelMatrix* out) { QelMatrixRotationZ(out, radians); }

// Rz * Ry * Rx
void QelMatrixRotationXYZ(const QelVector3& radians, QelMatrix* out);
// Rz * Rx: the y angle doesn't count.
void QelMatrixFromAngles(const QelVector3& radians, QelMatrix* out);
// x, y, z hold the axis, of any length, and w the angle. A zero axis counts as the z axis.
void QelMatrixFromAxisAngle(const QelVector4& axisAndAngle, QelMatrix* out);

void QelMatrixScaling(QelMatrix* out, float sx, float sy, float sz);
inline void QelMatrixMakeScale(const QelVector3& scale, QelMatrix* out) {
    QelMatrixScaling(out, scale.x, scale.y, scale.z);
}
inline void QelMatrixMakeScaleFrom(const QelVector3& scale, QelMatrix* out) {
    QelMatrixScaling(out, scale.x, scale.y, scale.z);
}

void QelMatrixMakeTranslation(const QelVector3& t, QelMatrix* out);
void QelMatrixTranslate(QelMatrix* m, const QelVector3& t); // adds to the translation, in place
inline void QelTranslateMatrix(const QelVector3& t, QelMatrix* m) { QelMatrixTranslate(m, t); }
void QelMatrixClearTranslation(QelMatrix* m);
void QelMatrixTranslationPart(const QelMatrix& m, QelMatrix* out);

// The three vectors become the images of the axes.
void QelMatrixFromAxes(QelMatrix* out, const QelVector3& x, const QelVector3& y,
                       const QelVector3& z);

// The matrices of glOrtho and glFrustum. False, with the identity, when two opposite planes are
// less than 1e-12 apart or an element isn't finite. `out` may be NULL, which is a failure as well.
bool QelMatrixProjection(QelMatrix* out, float left, float right, float bottom, float top,
                         float near, float far, bool ortho);

// The matrix of a position record: T * Rz(-zAngle) * Ry(yAngle) * Rx(-xAngle). The x and z angles
// turn the other way than the rotation builders; QelMatrixToPosition reads them back. A field
// that isn't finite counts as 0.
void QelPositionToMatrix(const QelPositionRecord& position, QelMatrix* out);
inline void QelMatrixFromPosition(const QelPositionRecord& position, QelMatrix* out) {
    QelPositionToMatrix(position, out);
}
// Where a camera at this position looks to (the image of -z), and its upward direction. w = 0.
void QelPositionForwardAndUp(const QelPositionRecord& position, float4* forward, float4* up);
float4 QelPositionForward(const QelPositionRecord& position);
float4 QelPositionUp(const QelPositionRecord& position);

// Turns points by the conjugate of q: the layout is the transpose of the usual one. The scene's
// animation keys rely on it, and QelMatrixToQuat reads the same layout.
void QelQuatToMatrix(const QelQuat& q, QelMatrix* out);

// Scales about the centre of the box, then turns and moves by the position.
void QelMatrixObjectTransform(const QelPositionRecord& position, float sx, float sy, float sz,
                              const QelBoundingBox9& box, QelMatrix* out);

// Camera frames: the camera sits at `eye` and looks along its -z axis to `target`.
int QelMatrixCameraToWorld(const QelVector3& eye, const QelVector3& target, const QelVector3& up,
                           QelMatrix* out); // always 0
void QelMatrixFromEyeAndTarget(const QelVector3& eye, const QelVector3& target, QelMatrix* out);

// The rotation that turns the direction from -> to onto +z, rolled by where `third` lies then; no
// roll when `third` equals `from`.
void QelMatrixAimFromTo(QelMatrix* out, const QelVector3& from, const QelVector3& to,
                        const QelVector3& third);

// ---- Transforms of points and vectors

// The point with the translation; the projective row doesn't count.
inline void QelMatrixTransformPoint(const QelMatrix& m, const QelVector3& p, QelVector3* out) {
    *out = {m[0] * p.x + m[4] * p.y + m[8] * p.z + m[12],
            m[1] * p.x + m[5] * p.y + m[9] * p.z + m[13],
            m[2] * p.x + m[6] * p.y + m[10] * p.z + m[14]};
}
inline void QelMatrixMapPoint(const QelMatrix& m, const QelVector3& p, QelVector3* out) {
    QelMatrixTransformPoint(m, p, out);
}
inline void QelTransformPoint(const QelVector3& p, const QelMatrix& m, QelVector3* out) {
    QelMatrixTransformPoint(m, p, out);
}
inline void QelMatrixTransformPointTo(QelVector3* out, const QelMatrix& m, const QelVector3& p) {
    QelMatrixTransformPoint(m, p, out);
}
inline void QelTransformPointInPlace(const QelMatrix& m, QelVector3* p) {
    QelMatrixTransformPoint(m, *p, p);
}
inline void QelMatrixTransformXYZ(float* x, float* y, float* z, const QelMatrix& m) {
    QelVector3 p = {*x, *y, *z};
    QelMatrixTransformPoint(m, p, &p);
    *x = p.x, *y = p.y, *z = p.z;
}

// A direction: without the translation.
inline void QelRotateVector(const QelMatrix& m, const QelVector3& v, QelVector3* out) {
    *out = {m[0] * v.x + m[4] * v.y + m[8] * v.z, m[1] * v.x + m[5] * v.y + m[9] * v.z,
            m[2] * v.x + m[6] * v.y + m[10] * v.z};
}
inline void QelRotateVectorInPlace(const QelMatrix& m, QelVector3* v) { QelRotateVector(m, *v, v); }

// The whole 4x4 product, without a division by w.
inline void QelMatrixTransformVec4(const QelMatrix& m, const float4& v, float4* out) {
    __m128 sum = _mm_mul_ps(_mm_loadu_ps(m.m), _mm_set1_ps(v.x));
    sum = _mm_add_ps(sum, _mm_mul_ps(_mm_loadu_ps(m.m + 4), _mm_set1_ps(v.y)));
    sum = _mm_add_ps(sum, _mm_mul_ps(_mm_loadu_ps(m.m + 8), _mm_set1_ps(v.z)));
    *out = _mm_add_ps(sum, _mm_mul_ps(_mm_loadu_ps(m.m + 12), _mm_set1_ps(v.w)));
}
inline void QelMatrixTransformVec4(const QelMatrix& m, const QelVector4& v, QelVector4* out) {
    float4 result;
    QelMatrixTransformVec4(m, float4(v.x, v.y, v.z, v.w), &result);
    *out = {result.x, result.y, result.z, result.w};
}
// The same for a point, with w = 1.
inline void QelMatrixTransformPointW(const QelMatrix& m, const QelVector3& p, QelVector4* out) {
    QelMatrixTransformVec4(m, QelVector4{p.x, p.y, p.z, 1}, out);
}
inline void QelTransformPoint4(float4* out, const QelMatrix& m, const QelVector3& p) {
    QelMatrixTransformVec4(m, float4(p.x, p.y, p.z, 1), out);
}

// Transforms two opposite corners and puts the edges back into order, rounded to whole pixels.
void QelTransformRect(QelRect* out, const QelMatrix& m, const QelRect& rect);

void QelMatrixGetEyeAndTarget(const QelMatrix& m, QelVector3* eye, QelVector3* target);

// The box around the transformed box. Returns `centre`. The box starts out from +-1e8, so that
// nothing beyond that shows.
QelVector3* QelTransformBoundingBox(QelVector3* centre, QelBoundingBox9* out,
                                    const QelBoundingBox9& box, const QelMatrix& m);

// ---- Inverses of affine matrices; the projective row doesn't count. A singular matrix is reported
// and leaves the identity ...
void QelMatrixInvert(const QelMatrix& m, QelMatrix* out);
void QelMatrixInvertInPlace(QelMatrix* m);
// ... or the output as it was.
void QelMatrixInverse(const QelMatrix& m, QelMatrix* out);

// ---- Decompositions

// Translation and angles of a matrix without scale, as QelPositionToMatrix takes them.
void QelMatrixToPosition(const QelMatrix& m, QelPositionRecord* position);
inline void QelMatrixGetPosition(const QelMatrix& m, QelPositionRecord* position) {
    QelMatrixToPosition(m, position);
}
// The same without assertions. The angles are in degrees here, too.
void QelMatrixToAngles(const QelMatrix& m, QelVector3* t, QelVector3* degrees);

void QelMatrixToQuat(const QelMatrix& m, QelQuat* out);

// The scale along each axis.
void QelMatrixColumnLengths(const QelMatrix& m, QelVector3* out);
inline void QelMatrixGetScale(const QelMatrix& m, QelVector3* out) {
    QelMatrixColumnLengths(m, out);
}

// m without its translation and scale. `scales` are those of the object placement that made the
// matrix; without them the column lengths count.
void QelMatrixRotationPart(QelMatrix* out, const QelMatrix& m, const QelVector3* scales = nullptr);
void QelMatrixRotationAngles(QelPositionRecord* out, const QelMatrix& m,
                             const QelVector3* scales = nullptr);

// Splits m for animation keys: m = remainder * P * rotation * S(scale) * P^-1, with P the matrix of
// the pivot. For a pivot without angles at the origin the remainder is m's translation.
void QelMatrixDecompose(const QelMatrix& m, const QelPositionRecord& pivot, QelMatrix* remainder,
                        QelMatrix* rotation, QelVector3* scale);

// m = T * Rx * Ry * Rz * S, with the angles in radians. Always true.
bool QelMatrixToTranslationAnglesScale(const QelMatrix& m, QelVector3* t, QelVector3* radians,
                                       QelVector3* scale);

// The same for any matrix, as T * Rz * Ry * Rx * S; a projection and shear are dropped. False for a
// singular matrix.
bool QelMatrixDecomposeFull(const QelMatrix& m, QelVector3* t, QelVector3* radians,
                            QelVector3* scale);

// ---- Editing scales

// out = in * factors, with neither factors nor results below 0.001. Where a result had to be
// raised, its factor becomes the one that was really applied.
void QelClampScaleFactors(QelVector3* out, const QelVector3& in, QelVector3* factors);

// Carries an edit of an object placement (its scales `factors`) over to a matrix g1 * S(scale),
// about the pivot `position`. `replace` leaves out the turns g6 and g7. outPosition may be NULL.
void QelMatrixComposePivotEdit(const QelMatrix& g0, const QelMatrix& g1, const QelVector3& scale,
                               const QelMatrix& g3, const QelMatrix& g4, const QelVector3& factors,
                               const QelMatrix& g6, const QelMatrix& g7,
                               const QelPositionRecord& position, bool replace, QelMatrix* out1,
                               QelMatrix* out2, QelVector3* outScale,
                               QelPositionRecord* outPosition);
