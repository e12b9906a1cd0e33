// Shoemake's polar decomposition of an affine transform (Graphics Gems IV): A = T F R U K U^T, with
// a translation T, F = 1 or -1, a rotation R, and a stretch by the factors K along the axes U.
//
// Matrices in this file are in row order: element 4i + j is row i, column j, and the translation is
// in elements 3, 7 and 11. Transposed() converts the engine's matrices.
//
// For clients; nothing in the library calls it.
#pragma once

#include "records/QelTypes.h"

// A quaternion, or a vector with a fourth value. Unlike QelQuat, w comes last.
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

// The upper 3x3 part as Q S, with Q orthogonal and S symmetric.
struct QelPolarParts {
    QelMatrix q, s;
    float determinant;
};
QelPolarParts DecomposePolar(const QelMatrix& m);

// The eigenvalues k of a symmetric 3x3 part, with the eigenvectors as the columns of u.
struct QelSpectralParts {
    QelHQuat k;
    QelMatrix u;
};
QelSpectralParts DecomposeSpectral(const QelMatrix& s);

// The rotation p for which q p, with q the stretch rotation, is closest to the identity. The
// factors are reordered to match.
struct QelSnuggled {
    QelHQuat p, k;
};
QelSnuggled Snuggle(const QelHQuat& q, const QelHQuat& k);
