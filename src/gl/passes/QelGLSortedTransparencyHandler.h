// See-through faces, from the farthest to the nearest.
#pragma once

#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelGLPass.h"
#include "gl/frame/QelRenderMode.h"

class QelGLSortedTransparencyHandler {
public:
    // Whether it will draw the see-through faces of the pass; the others are drawn before.
    bool Serves(const QelGLPass& pass, const QelRenderMode& mode) const;
    void Draw(const QelGLPass& pass, const QelRenderMode& mode, const QelFaceFilter& filter);

    // The scene or the camera has changed: the next final frame sorts anew.
    void RequestSort();
    void Release();
};
