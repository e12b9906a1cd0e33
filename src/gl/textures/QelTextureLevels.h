// Makes the smaller copies of textures, which they are seen by from afar.
#pragma once

#include "gl/shaders/QelGLProgram.h"

class QelTextureLevels {
public:
    QelTextureLevels();

    // From the texture itself, which must be bound to GL_TEXTURE_2D of the active unit.
    void Make(uint32_t texture);
    void Release() { fProgram.Release(); }

private:
    QelGLProgram fProgram;
};
