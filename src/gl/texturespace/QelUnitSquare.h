// Sets up OpenGL for drawing into texture space.
#pragma once

#include "gl/context/QelGLGuards.h"
#include "math/matrix/QelSSEMatrix.h"

struct QelPassInput;

// While it lives, OpenGL draws the tile of the unit square that the pass is about, and every pixel
// gets one colour as it is: without depth, light or blending.
class QelUnitSquare {
public:
    explicit QelUnitSquare(const QelPassInput& pass);

    const QelSSEMatrix& ToClip() const { return fToClip; }

private:
    const QelGLAttributeGuard fAttributes;
    const QelGLMatrixGuard fMatrices;
    QelSSEMatrix fToClip;
};
