// Textures for passes to draw into: uninitialised, with one level, clamped to their edges.
#pragma once

#include <memory>

#include "gl/context/objects/QelGLObject.h"

class QelGLTexture2D : public QelGLObject {
public:
    QelGLTexture2D(uint32_t internalFormat, int width, int height);

    int width() const { return fWidth; }
    int height() const { return fHeight; }

private:
    int fWidth, fHeight;
};

// Coordinates count pixels, and nothing is smoothed.
class QelGLTextureRECT : public QelGLObject {
public:
    // Null when the driver refuses such a texture.
    static std::unique_ptr<QelGLTextureRECT> Create(uint32_t internalFormat, int width, int height);

    int width() const { return fWidth; }
    int height() const { return fHeight; }

private:
    QelGLTextureRECT(int width, int height);

    int fWidth, fHeight;
};
