// What the controls of one view are drawn from: the host's records, and the camera of the picture.
#pragma once

#include <functional>

#include "gl/context/QelGLNoObject.h"

class QelGLCamera;
struct QelDisplayList;
struct QelOverlayState;
struct QelPrintSettings;
struct QelRenderState;
struct QelScene;

struct QelOverlayInput {
    const QelGLCamera& camera;
    const QelScene& scene;
    const QelDisplayList& displayList;
    const QelRenderState& state;
    const QelOverlayState& overlay;
    const QelPrintSettings* print = nullptr; // null: no 3D print

    uint32_t environmentTexture = kQelGLNoObject; // of the image-based light

    // Fills the depth buffer with the scene. Empty when its depth is there already.
    std::function<void()> drawSceneDepth = {};
};
