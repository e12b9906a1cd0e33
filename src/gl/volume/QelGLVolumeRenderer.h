// Volumes, as slices of a texture that has three dimensions.
#pragma once

#include "gl/frame/QelGLPass.h"
#include "gl/frame/QelRenderMode.h"

class QelGLVolumeRenderer {
public:
    void Draw(const QelGLPass& pass, const QelRenderMode& mode);

    void Invalidate(); // the host has changed the slices
    void Release();
};
