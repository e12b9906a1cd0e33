// Shoemake's polar decomposition of an affine transform (Graphics Gems IV): A = T F R U K U^T, with
// a translation T, F = 1 or -1, a rotation R, and a stretch by the factors K along the axes that U
// turns to.
//
// Matrices in this file hold rows of four: element 4i + j is row i, column j, and the translation
// is in elements 3, 7 and 11. Transposed() turns the engine's matrices into this form.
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

QelAffineParts DecomposeAffine(const QelMatrix& a);

// The parts of the inverse transform. A stretch factor of 0 stays 0.
QelAffineParts Inverse(const QelAffineParts& parts);

// The upper 3x3 part as Q S, Q orthogonal and S symmetric.
struct QelPolarParts {
    QelMatrix q, s;
    float determinant;
};
QelPolarParts DecomposePolar(const QelMatrix& m);

// The eigenvalues k of a symmetric 3x3 part, and its eigenvectors as the columns of u.
struct QelSpectralParts {
    QelHQuat k;
    QelMatrix u;
};
QelSpectralParts DecomposeSpectral(const QelMatrix& s);

// The turn p that brings the stretch rotation q, as q p, closest to the identity. The factors are
// reordered to match.
struct QelSnuggled {
    QelHQuat p, k;
};
QelSnuggled Snuggle(const QelHQuat& q, const QelHQuat& k);
