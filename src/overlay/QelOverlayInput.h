// What the controls of one view are drawn from: the host's records, the camera of the picture, and
// what the engine draws of the scene for them.
#pragma once

#include <functional>

#include "gl/errors/QelGLNoObject.h"
#include "records/QelRenderState.h"

class QelGLCamera;
class QelMaterialBinder;
struct QelDLNode;
struct QelDisplayList;
struct QelOverlayState;
struct QelPrintSettings;
struct QelScene;

// Functions that are empty draw nothing.
struct QelOverlayScenery {
    // Fills the depth buffer with the scene. Empty when its depth is there already.
    std::function<void()> drawDepth = {};
    // What the image-based light comes from, all around.
    std::function<void(float opacity)> drawSurroundings = {};
    // The meshes in a look of the caller's: all that are visible, or that of one node.
    std::function<void(QelMaterialBinder& look, const QelDLNode* only)> drawMeshes = {};

    uint32_t environmentTexture = kQelGLNoObject; // of the image-based light
};

struct QelOverlayInput {
    const QelGLCamera& camera;
    const QelScene& scene;
    const QelDisplayList& displayList;
    const QelRenderState& state;
    const QelOverlayState& overlay;
    const QelPrintSettings* print = nullptr; // null: no 3D print
    QelOverlayScenery scenery = {};
    QelRect viewport = state.viewRect; // of several views side by side, the one that is drawn
    bool showsNormals = false;         // for diagnosis

    bool IsDrawnWithScene() const { return !scenery.drawDepth; }
};
