// Everything that the controls of one view need: the host's records, the camera of the picture, and
// functions that draw the scene for them.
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

// Empty functions draw nothing.
struct QelOverlayScenery {
    // Fills the depth buffer with the scene. Empty when its depth is there already.
    std::function<void()> drawDepth = {};
    // Draws the surroundings that the image-based light comes from.
    std::function<void(float opacity)> drawSurroundings = {};
    // Draws the meshes in the given look: all visible ones, or only that of one node.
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
