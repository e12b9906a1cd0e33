// The programs that fill faces which are moved to new texture coordinates. What they compute is
// explained in gl/raster/QelUVFragments.h, which does the same without OpenGL.
#pragma once

#include <cstdint>

#include "gl/errors/QelGLNoObject.h"

class QelUVPrograms {
public:
    QelUVPrograms() = default;
    ~QelUVPrograms() { Release(); }
    QelUVPrograms(const QelUVPrograms&) = delete;
    QelUVPrograms& operator=(const QelUVPrograms&) = delete;

    // Each is made when it is first needed. Both throw qel_exception when the card refuses it.
    uint32_t UnlitTexture();
    uint32_t NormalMap();

    void Release();

private:
    uint32_t fUnlitTexture = kQelGLNoObject;
    uint32_t fNormalMap = kQelGLNoObject;
};
