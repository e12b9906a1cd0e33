// Shoemake's polar decomposition of an affine transform (Graphics Gems IV): A = T F R U K U^T, with
// a translation T, F = 1 or -1, a rotation R, and a stretch by the factors K along the axes that U
// turns to.
//
// Matrices in this file hold rows of four: element 4i + j is row i, column j, and the translation
// is in elements 3, 7 and 11. QelMatrixTranspose turns the engine's matrices into this form.
#pragma once

#include "records/QelTypes.h"

// A quaternion, or a vector with a fourth value. QelQuat has w in front instead.
struct QelHQuat {
    float x, y, z, w;
};

struct QelAffineParts {
    QelHQuat t; // translation, w = 0
    QelHQuat q; // rotation
    QelHQuat u; // the turn to the axes of the stretch
    QelHQuat k; // stretch factors, w = 1
    float f;    // sign of the determinant: 1 or -1
};

void QelDecomposeAffine(const QelMatrix& a, QelAffineParts* parts);

// The parts of the inverse transform. A stretch factor of 0 stays 0.
void QelInvertAffineParts(const QelAffineParts& parts, QelAffineParts* inverse);

// Splits the upper 3x3 part into Q S, Q orthogonal and S symmetric. Returns the determinant.
float QelPolarDecompose(const QelMatrix& m, QelMatrix* q, QelMatrix* s);

// The eigenvalues k of a symmetric 3x3 part, and its eigenvectors as the columns of u.
void QelSpectralDecompose(QelHQuat* k, const QelMatrix& s, QelMatrix* u);

// The turn p that brings the stretch rotation q, as q p, closest to the identity. The factors are
// reordered to match.
void QelSnuggle(QelHQuat* p, const QelHQuat& q, QelHQuat* k);

// These return out, which may be an input.
QelHQuat* QelHQuatFromMatrix(QelHQuat* out, const QelMatrix& m);
QelHQuat* QelHQuatMake(QelHQuat* out, float x, float y, float z, float w);
QelHQuat* QelHQuatConj(QelHQuat* out, const QelHQuat& q);
QelHQuat* QelHQuatMul(QelHQuat* out, const QelHQuat& left, const QelHQuat& right);
QelHQuat* QelHQuatScale(QelHQuat* out, const QelHQuat& q, float s);
