// Binds a texture for an upload. Afterwards the active unit has its old texture again, and OpenGL
// its old settings for reading pixels, also when the upload throws.
#pragma once

#include <cstdint>

class QelGLUploadGuard {
public:
    // `rowPixels` is the way from one row in memory to the next; 0: the rows are dense.
    QelGLUploadGuard(uint32_t target, uint32_t texture, int rowPixels = 0);
    ~QelGLUploadGuard();
    QelGLUploadGuard(const QelGLUploadGuard&) = delete;
    QelGLUploadGuard& operator=(const QelGLUploadGuard&) = delete;

private:
    const uint32_t fTarget;
    int fBefore = 0;
};
