// What everything that is drawn into texture space with OpenGL needs around it.
#pragma once

#include "gl/context/QelGLGuards.h"

struct QelGLPass;

// While it lives, OpenGL draws the tile of the unit square that the pass is about, and every pixel
// gets one colour as it is: without depth, light or blending.
class QelUnitSquare {
public:
    explicit QelUnitSquare(const QelGLPass& pass);

private:
    const QelGLAttributeGuard fAttributes;
    const QelGLMatrixGuard fMatrices;
};
