// The mirror image on the ground. One pass draws it, a later one shows it.
#pragma once

#include "gl/context/QelGLExtraBuffer.h"
#include "gl/surface/QelSurfaceValues.h"

struct QelMirrorImage {
    QelGLExtraBuffer::Loan buffer; // the textures lie there
    QelSurfaceMirror values;
};
