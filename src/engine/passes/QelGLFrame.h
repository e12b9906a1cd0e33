// What all passes of one OpenGL frame share. PassFor() adds the view.
#pragma once

#include "gl/QelGLRenderer.h"
#include "gl/frame/QelPassInput.h"

struct QelGLFrame {
    QelSceneInput scene;
    QelGLTarget target;
    uint32_t postProcessing; // QelPostProcessing, when it is read back
    QelGLCacher& caches;
    QelGLRenderer& renderer;

    // The view must outlive the result.
    QelPassInput PassFor(const QelGLView& view) const { return {scene, view, target, caches}; }
};
