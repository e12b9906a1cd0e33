// What every pass over the scene is called with, beside its own mode.
#pragma once

#include "gl/frame/QelGLTarget.h"
#include "gl/frame/QelGLView.h"
#include "gl/frame/QelSceneInput.h"

class QelGLCacher;

struct QelPassInput {
    const QelSceneInput& scene;
    const QelGLView& view;
    const QelGLTarget& target;
    QelGLCacher& caches;
};
