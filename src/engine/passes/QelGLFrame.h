// One frame as OpenGL draws it: what the passes are called with, but for the view.
#pragma once

#include "gl/QelGLRenderer.h"
#include "gl/frame/QelGLPass.h"

struct QelGLFrame {
    QelSceneInput scene;
    QelGLTarget target;
    QelGLCacher& caches;
    QelGLRenderer& renderer;

    // The view must outlive the result.
    QelGLPass PassFor(const QelGLView& view) const { return {scene, view, target, caches}; }
};
