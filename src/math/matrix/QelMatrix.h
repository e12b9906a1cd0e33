// Builds, applies and decomposes transforms.
//
// Everything works on QelSSEMatrix; QelMatrix, the form in the host's records, converts implicitly.
// In `a * b`, b acts first. Angles are radians, except in position records.
//
// Nothing throws. A failure is reported, and the result is empty or what the comment says. What the
// library doesn't call is for clients.
#pragma once

#include <concepts>

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelBoundingBox9.h"

inline QelSSEMatrix::QelSSEMatrix(const QelMatrix& m)
    : columns{_mm_loadu_ps(m.m), _mm_loadu_ps(m.m + 4), _mm_loadu_ps(m.m + 8),
              _mm_loadu_ps(m.m + 12)} {}

inline QelSSEMatrix::operator QelMatrix() const {
    QelMatrix m;
    for (int c = 0; c < 4; ++c)
        _mm_storeu_ps(m.m + 4 * c, columns[c]);
    return m;
}

constexpr QelMatrix kQelIdentity = {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};

// ---- Points and directions. For a float4, `m * v` is the whole 4x4 product.

template <typename Matrix>
concept QelAnyMatrix = std::same_as<Matrix, QelMatrix> || std::same_as<Matrix, QelSSEMatrix>;

// Includes the translation; ignores the projective row.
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

// The box around the transformed box. It starts at +-1e8 and ignores everything beyond.
QelBoundingBox9 TransformBox(const QelSSEMatrix& m, const QelBoundingBox9& box);

// Transforms two opposite corners, reorders the edges and rounds to whole pixels.
QelRect TransformRect(const QelSSEMatrix& m, const QelRect& rect);

// ---- Builders

inline QelSSEMatrix Translation(const QelVector3& t) {
    return QelSSEMatrix::Translation(t.x, t.y, t.z);
}
inline QelSSEMatrix Scaling(const QelVector3& s) { return QelSSEMatrix::Scaling(s.x, s.y, s.z); }

// Counter-clockwise when the axis points at the viewer.
QelSSEMatrix RotationX(float radians);
QelSSEMatrix RotationY(float radians);
QelSSEMatrix RotationZ(float radians);
// Rz * Ry * Rx
QelSSEMatrix RotationXYZ(const QelVector3& radians);
// About an axis of any length. A zero axis gives the identity.
QelSSEMatrix RotationAbout(const QelVector3& axis, float radians);
// The same about a line that needn't pass through the origin.
QelSSEMatrix RotationAboutLine(const QelVector3& point, const QelVector3& direction, float radians);

// The images of the three axes.
QelSSEMatrix FromAxes(const QelVector3& x, const QelVector3& y, const QelVector3& z,
                      const QelVector3& translation = {0, 0, 0});

struct QelViewVolume {
    float left, right, bottom, top, near, far;
};
// The matrices of glOrtho and glFrustum. None if two opposite planes are less than 1e-12 apart or
// an element isn't finite.
std::optional<QelSSEMatrix> OrthographicProjection(const QelViewVolume& volume);
std::optional<QelSSEMatrix> PerspectiveProjection(const QelViewVolume& volume);

// A camera at `eye` that looks along its -z axis at `target`. The identity if these are the same
// point or `up` is zero. If `up` is missing or parallel to the view, the roll is arbitrary.
QelSSEMatrix CameraToWorld(const QelVector3& eye, const QelVector3& target, const QelVector3& up);
QelSSEMatrix CameraToWorld(const QelVector3& eye, const QelVector3& target);

// The rotation that takes the direction from -> to onto +z, rolled according to where that takes
// `third`. No roll if `third` equals `from`.
QelSSEMatrix AimFromTo(const QelVector3& from, const QelVector3& to, const QelVector3& third);

// Maps one rectangle onto another. None if either is empty.
std::optional<QelSSEMatrix> RectToRect(const QelRect& from, const QelRect& to);

// Turns a z-up model upright in a scene whose y axis points up; the identity in a z-up scene.
QelSSEMatrix SceneUp(uint32_t upAxis);
// Turns a y-up model upright in a z-up scene; the identity in a y-up scene.
QelSSEMatrix SceneUpInverse(uint32_t upAxis);

// The matrix of a position record: T * Rz(-zAngle) * Ry(yAngle) * Rx(-xAngle). The x and z angles
// turn the opposite way to the rotation builders; ToPosition inverts this. A field that isn't
// finite counts as 0.
QelSSEMatrix ToMatrix(const QelPositionRecord& position);

// Rotates by the conjugate of q: the layout is the transpose of the usual one. The scene's
// animation keys rely on it, and ToQuat matches it.
QelSSEMatrix ToMatrix(const QelQuat& q);

// Scales about the centre of the box, then rotates and translates by the position.
QelSSEMatrix ObjectTransform(const QelPositionRecord& position, const QelVector3& scale,
                             const QelBoundingBox9& box);

// ---- Inverses. Any matrix: Inverse(m).

// Ignores the projective row. None if the matrix is singular or the inverse isn't finite.
std::optional<QelSSEMatrix> AffineInverse(const QelSSEMatrix& m);

// ---- What a transform is made of

inline QelVector3 TranslationOf(const QelAnyMatrix auto& m) { return {m[12], m[13], m[14]}; }
QelVector3 ScaleOf(const QelSSEMatrix& m); // the lengths of the axes' images
// m without its translation and scale. `scale` is that of the object placement behind the matrix,
// if it is known.
QelSSEMatrix RotationOf(const QelSSEMatrix& m, const QelVector3& scale);
inline QelSSEMatrix RotationOf(const QelSSEMatrix& m) { return RotationOf(m, ScaleOf(m)); }
// Turns normals so that they stay upright on the surfaces that m moves, also if it stretches or
// flattens these. Their lengths change.
QelSSEMatrix NormalMatrixOf(const QelSSEMatrix& m);

QelSSEMatrix WithoutTranslation(const QelSSEMatrix& m);
QelSSEMatrix WithoutScale(const QelSSEMatrix& m); // an axis without length becomes the unit axis

// Translation and angles of a matrix without scale, as used by ToMatrix.
QelPositionRecord ToPosition(const QelSSEMatrix& m);
QelQuat ToQuat(const QelSSEMatrix& m);

// The viewing and the upward direction of a camera at this position.
QelVector3 ForwardOf(const QelPositionRecord& position);
QelVector3 UpOf(const QelPositionRecord& position);

// m = remainder * P * rotation * Scaling(scale) * P^-1, where P is the matrix of the pivot. For a
// pivot at the origin without angles, the remainder is m's translation.
struct QelPivotParts {
    QelSSEMatrix remainder, rotation;
    QelVector3 scale;
};
QelPivotParts DecomposeAbout(const QelPositionRecord& pivot, const QelSSEMatrix& m);

struct QelTransformParts {
    QelVector3 translation, angles, scale;
};
// The same as plain values, with the angles in degrees as in position records.
QelTransformParts PartsAbout(const QelVector3& pivot, const QelSSEMatrix& m);
// m = T * Rx * Ry * Rz * S, for matrices that don't mirror
QelTransformParts PartsXYZ(const QelSSEMatrix& m);
// m = T * Rz * Ry * Rx * S, ignoring projection and shear. None if the matrix is singular.
std::optional<QelTransformParts> PartsZYX(const QelSSEMatrix& m);

// ---- Tests

bool IsIdentity(const QelSSEMatrix& m);      // each element within 1e-15
bool HasIdentityAxes(const QelSSEMatrix& m); // the same without the translation
bool IsZero(const QelSSEMatrix& m);
float Determinant3x3(const QelSSEMatrix& m);
// Turns a right-handed frame into a left-handed one.
inline bool IsMirroring(const QelSSEMatrix& m) { return Determinant3x3(m) < 0; }
float DistanceSquared(const QelSSEMatrix& a, const QelSSEMatrix& b); // over all elements

// Four lines on standard output, one for each row.
void Print(const QelSSEMatrix& m);

// ---- Editing scales

// scale * factors, with both factors and results clamped to at least 0.001. If a result was
// clamped, its factor is the one that was really applied.
struct QelAppliedScale {
    QelVector3 scale, factors;
};
QelAppliedScale ApplyScaleFactors(const QelVector3& scale, const QelVector3& factors);

// Applies an edit of an object placement to the matrix own * Scaling(scale), about a pivot.
struct QelPivotEdit {
    QelSSEMatrix parent, own;
    QelVector3 scale;
    QelSSEMatrix parentEdit, ownEdit;
    QelVector3 factors;          // the placement's scales
    QelSSEMatrix turn, turnBack; // around the edit; without effect when it replaces
    QelPositionRecord pivot;
    bool replace;
};
struct QelPivotEditResult {
    QelSSEMatrix parent, own;
    QelVector3 scale;
    QelPositionRecord position;
};
QelPivotEditResult ComposePivotEdit(const QelPivotEdit& edit);
