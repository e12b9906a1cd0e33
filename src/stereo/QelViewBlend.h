// Fades from one view to another on the graphics card, with a program of the host's.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "gl/shaders/QelCgShader.h"

// A context must be current for all of this, the destructor included.
class QelViewBlend {
public:
    // Null when the host has no such program, or the card no room for pictures of this size.
    static std::unique_ptr<QelViewBlend> Make(QelShaderProviderCallback provider, int width,
                                              int height);

    int width() const { return fColors.width(); }
    int height() const { return fColors.height(); }

    // Position 0 is the left picture, 1 the right one. The texture changes with the next call.
    uint32_t Draw(uint32_t left, uint32_t right, float position);

private:
    QelViewBlend(std::unique_ptr<QelCgShader> program, int width, int height);

    const std::unique_ptr<QelCgShader> fProgram;
    QelGLTexture2D fColors;
    QelGLFramebuffer fFramebuffer;
};
