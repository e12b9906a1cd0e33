// Mixes eight pictures of a scene for a screen that sends neighbouring colours in eight directions.
#pragma once

#include <cstdint>

#include "gl/shaders/QelGLProgram.h"

struct QelMultiPassTile;

class QelEightViews {
public:
    QelEightViews();

    // Binds a program that draws the tile from `views`, a texture with the pictures of the tile one
    // below the other. False when there is no such program.
    bool Bind(uint32_t views, const QelMultiPassTile& tile, bool keepsTransmittance);
    void Unbind();

private:
    QelGLProgram fProgram;
};
