// The programs that fill faces which are moved to new texture coordinates. What they compute is
// explained in gl/raster/QelUVFragments.h, which does the same without OpenGL.
#pragma once

#include "gl/shaders/QelGLProgram.h"

class QelUVPrograms {
public:
    QelUVPrograms();

    // Both throw qel_exception when the card refuses the program.
    uint32_t UnlitTexture();
    uint32_t NormalMap();

private:
    QelGLProgram fUnlitTexture, fNormalMap;
};
