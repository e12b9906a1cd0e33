// Conversions, products and builders of QelSSEMatrix, the matrix of everything that works on
// float4. What the passes and the overlays build with it is in QelViewMatrices.h.
//
// Nothing throws: a function that can't do its work reports an assertion and leaves what its
// comment says. Outputs may be among the inputs.
#pragma once

#include <initializer_list>

#include "math/QelSSEVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrixInvert.h"
#include "records/QelTypes.h"

// Copies and conversions
inline void QelSSEMatrixCopy(QelSSEMatrix* dst, const QelSSEMatrix& src) { *dst = src; }
inline void QelSSEMatrixAssign(QelSSEMatrix* dst, const QelSSEMatrix& src) { *dst = src; }
void QelSSEMatrixAssign(QelSSEMatrix* dst, const QelMatrix& src);
void QelSSEMatrixCopyFloats(float* dst, const QelSSEMatrix& src);
void QelSSEMatrixCopyFloats(QelSSEMatrix* dst, const float* src);
void QelSSEMatrixToMatrix(QelMatrix* dst, const QelSSEMatrix& src);
void QelSSEMatrixFromDoubles(QelSSEMatrix* dst, const double* src);
void QelSSEMatrixToDoubles(double* dst, const QelSSEMatrix& src);
void QelSSEMatrixCopyOrTranspose(QelSSEMatrix* dst, const QelSSEMatrix& src, bool transpose);

void QelSSEMatrixFromPosition(QelSSEMatrix* dst, const QelPositionRecord& position);
// The translation and the angles; the scale of the axes doesn't matter.
void QelSSEMatrixToPosition(QelPositionRecord* position, const QelSSEMatrix& m);

// The translation, the angles in degrees and the scale of a transform about a pivot; w is 0.
void QelSSEMatrixDecompose(const QelMatrix& m, const QelVector3& pivot, float4* translation,
                           float4* angles, float4* scale);
void QelSSEMatrixDecomposeSSE(const QelSSEMatrix& m, const QelVector3& pivot, float4* translation,
                              float4* angles, float4* scale);

// Products and inverses

// The product in the order of the list: the last matrix acts first. The list ends at a NULL or
// after 32 matrices.
void QelSSEMatrixMultiply(QelSSEMatrix* out, std::initializer_list<const QelSSEMatrix*> operands);

// QelSSEMatrixMultiply(&out, a, b, c) stores a * b * c: c acts first.
template <typename... Operands>
void QelSSEMatrixMultiply(QelSSEMatrix* out, const QelSSEMatrix& first, const Operands&... others) {
    QelSSEMatrixMultiply(out, {&first, &others...});
}

inline bool QelSSEMatrixInvert(const QelMatrix& src, QelSSEMatrix* dst, float epsilon) {
    return QelSSEMatrixInvert(src.m, dst, epsilon);
}
// For matrices whose determinant is too small for single precision. False, and `dst` unchanged,
// when the determinant is below epsilon.
bool QelSSEMatrixInvertDouble(QelSSEMatrix* dst, const QelSSEMatrix& src, double epsilon);

// Builders

// As glOrtho or glFrustum. False, and `dst` unchanged, when two opposite bounds are equal.
bool QelSSEMatrixProjection(QelSSEMatrix* dst, float left, float right, float bottom, float top,
                            float near, float far, bool ortho);

// Counter-clockwise when the axis points at the viewer. The identity when the axis is too short or
// isn't a direction.
void QelSSEMatrixRotation(QelSSEMatrix* out, float degrees, const float4& axis);
// The same about a line that needn't pass through the origin. False, and the identity, when the
// line has no direction.
bool QelSSEMatrixRotationAboutLine(QelSSEMatrix* out, float degrees, const float4& linePoint,
                                   const float4& lineDirection);

// Turns a z-up model upright in a scene whose y axis points up; the identity in a z-up scene.
void QelSSEMatrixSceneUp(QelSSEMatrix* out, uint32_t upAxis);
// Turns a y-up model upright in a z-up scene; the identity in a y-up scene.
void QelSSEMatrixSceneUpInverse(QelSSEMatrix* out, uint32_t upAxis);

// The frame of a camera at `start` that looks at `target`, as a camera-to-world matrix. The
// identity when target is start or up is zero.
void QelSSEMatrixLookAt(QelSSEMatrix* out, const float4& start, const float4& target,
                        const float4& up);

// Maps one rectangle onto another. False, and `out` unchanged, when either is empty.
bool QelSSEMatrixRectToRect(QelSSEMatrix* out, const QelRect& from, const QelRect& to);
