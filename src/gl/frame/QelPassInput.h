// The arguments that all passes over the scene have in common.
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
