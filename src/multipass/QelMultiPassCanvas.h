// The textures that kernels draw into and other kernels read.
#pragma once

#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "multipass/QelMultiPassGraph.h"

struct QelMultiPassCanvas {
    // Throws ExceptionOGL when the card has no such texture.
    explicit QelMultiPassCanvas(const QelMultiPassTarget& target);

    QelGLTexture2D colors;
    QelGLRenderbuffer depth;
    QelGLFramebuffer framebuffer;
};

// Whether the framebuffer that is bound has this many bits for each of its channels. Cards may give
// less than was asked for. The log tells which channels differ.
bool QelHasChannelBits(int wanted);
