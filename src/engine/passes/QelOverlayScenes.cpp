#include "engine/passes/QelOverlayScenes.h"

#include <GL/glew.h>

#include "engine/passes/QelGLFrame.h"
#include "engine/plan/QelSideLook.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/cut/QelCutSides.h"
#include "gl/cut/QelGLCut.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/meshes/QelDrawMeshBox.h"
#include "gl/meshes/QelDrawMeshFaces.h"
#include "gl/passes/view/QelDrawBackground.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "scene/frame/QelBoundRecord.h"

namespace {

QelGLView ViewThrough(const QelGLCamera& camera) {
    QelGLView view;
    view.camera = &camera;
    return view;
}

// Calls `draw` for each mesh that is to be seen, with its matrix loaded and the view's cut applied.
template <typename Draw>
void ForEachMesh(const QelPassInput& pass, const Draw& draw) {
    const QelFaceFilter everything;
    const QelGLMatrixGuard matrices;
    pass.view.camera->LoadProjection();
    const QelGLCut cut(pass.view);
    for (const QelDrawItem& item : QelWalkScene(pass.scene.displayList->rootNode)) {
        if (item.geometryIndex < 0 || !everything.Wants(item)) continue;
        glLoadMatrixf(QelMeshToEye(pass.view, item).Data());
        draw(item);
    }
}

// Calls `draw` for each side of the cross-section of which the picture shows anything.
template <typename Draw>
void ForEachSide(const QelGLFrame& frame, const QelGLCamera& camera, const Draw& draw) {
    for (const QelCutSide& side : QelGetCutSides(*frame.scene.state, camera)) {
        if (side.cut && !QelDrawsSurfaces(*side.settings)) continue;
        QelGLView view = ViewThrough(camera);
        view.cut = side.cut;
        draw(frame.PassFor(view), *side.settings);
    }
}

void DrawBoxDepth(const QelPassInput& pass) {
    const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_TRUE);
    ForEachMesh(pass,
                [](const QelDrawItem& item) { QelDrawBoxSides(item.mesh->untransformedBBox); });
}

// Only what the picture shows as a body hides the controls behind it.
void DrawDepth(const QelGLFrame& frame, const QelGLCamera& camera) {
    ForEachSide(frame, camera, [&](const QelPassInput& pass, const QelRenderSettings& settings) {
        if (!settings.render_faces) return;
        if (QelDrawsFacesIn(settings, k3DStyleBoundingBox) || QelSceneIsVolume(pass.scene.scene))
            return DrawBoxDepth(pass);
        QelSideLook side;
        side.faces.emplace();
        side.faces->shading = k3DStyleDepthNoColor;
        side.faces->lit = false;
        frame.renderer.DrawSide(pass, side);
    });
}

// As if the light were the background, which it may not be.
void DrawSurroundings(const QelGLFrame& frame, const QelGLCamera& camera, float opacity) {
    constexpr int32_t kAllAround = 1;
    QelRenderState state = *frame.scene.state;
    state.backgroundFromIBL = 1;
    state.backgroundMode = kAllAround;
    QelGLFrame surroundings = frame;
    surroundings.scene.state = &state;
    const QelGLView view = ViewThrough(camera);
    QelDrawBackground(surroundings.PassFor(view), opacity);
}

void DrawMeshes(const QelGLFrame& frame, const QelGLCamera& camera, QelMaterialBinder& look,
                const QelDLNode* only) {
    ForEachSide(frame, camera, [&](const QelPassInput& pass, const QelRenderSettings&) {
        ForEachMesh(pass, [&](const QelDrawItem& item) {
            if (!item.isVolume && (!only || item.node == only))
                QelDrawMeshFaces(pass, QelFaceFilter(), item, look);
        });
    });
}

} // namespace

QelOverlayScenery QelMakeOverlayScenery(const QelGLFrame& frame, const QelGLCamera& camera) {
    const QelImageBasedLight* light = frame.caches.Surroundings().Light();
    QelOverlayScenery scenery;
    scenery.drawDepth = [&] { DrawDepth(frame, camera); };
    scenery.drawSurroundings = [&](float opacity) { DrawSurroundings(frame, camera, opacity); };
    scenery.drawMeshes = [&](QelMaterialBinder& look, const QelDLNode* only) {
        DrawMeshes(frame, camera, look, only);
    };
    if (light && light->image) scenery.environmentTexture = light->image->GLID();
    return scenery;
}
