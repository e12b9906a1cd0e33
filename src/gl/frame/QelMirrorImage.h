// What the ground mirrors, on its way from the pass that draws it to the one that shows it.
#pragma once

#include "gl/context/QelGLExtraBuffer.h"
#include "gl/surface/QelSurfaceValues.h"

struct QelMirrorImage {
    QelGLExtraBuffer::Loan buffer; // the textures lie there
    QelSurfaceMirror values;
};
