#include "gl/QelGLRenderer.h"

#include "gl/cache/QelGLCacher.h"
#include "gl/context/QelGLDebugGroup.h"
#include "gl/frame/QelStrokeMargin.h"
#include "gl/materials/QelMaterialBinders.h"
#include "gl/passes/shadows/QelDrawCatchers.h"
#include "gl/passes/view/QelDrawBackground.h"
#include "gl/passes/view/QelDrawCut.h"
#include "gl/passes/view/QelDrawScene.h"
#include "gl/texturespace/QelDrawUnrolled.h"
#include "records/QelRenderState.h"

namespace {

QelFaceFilter FilterFor(const QelPassInput& pass) {
    QelFaceFilter filter(pass.scene, pass.target);
    filter.meshesInTile = pass.caches.MeshesInTile();
    return filter;
}

} // namespace

void QelGLRenderer::DrawShadowMaps(const QelPassInput& pass) {
    const QelGLDebugGroup group("Shadow maps");
    fShadows.Update(pass);
}

void QelGLRenderer::DrawBackground(const QelPassInput& pass) {
    const QelGLDebugGroup group("Background");
    QelDrawBackground(pass, 1);
}

void QelGLRenderer::DrawCut(const QelPassInput& pass) {
    const QelGLDebugGroup group("Cross-section");
    QelDrawCut(pass.scene, pass.view, pass.target, fCutOutline);
}

void QelGLRenderer::DrawCutOutline(const QelPassInput& pass) {
    const QelGLDebugGroup group("Outline of the cross-section");
    QelDrawCutOutline(pass.scene, pass.view, pass.target, fCutOutline);
}

void QelGLRenderer::DrawCatchers(const QelPassInput& pass, const QelRenderMode& mode) {
    if (!QelShowsCatchers(pass, mode)) return;
    const QelGLDebugGroup group("Shadows and mirror image on the ground");
    const std::optional<QelMirrorImage> mirror = fMirror.Draw(pass, mode);
    QelDrawCatchers(pass, mode, mirror ? &*mirror : nullptr);
}

void QelGLRenderer::DrawVolumes(const QelPassInput& pass) {
    const QelGLDebugGroup group("Volumes");
    fVolume.Draw(pass.scene, pass.view, pass.target);
}

void QelGLRenderer::DrawSide(const QelPassInput& pass, const QelSideLook& side) {
    if (side.faces) DrawFaces(pass, *side.faces);
    for (const auto& mode : {side.lines, side.points}) {
        if (!mode) continue;
        const QelGLDebugGroup group(mode->primitive == QelPrimitive::kLines ? "Lines" : "Points");
        const QelStrokeMargin margin(*pass.view.camera,
                                     mode->size * pass.view.camera->GetScaleFactor());
        QelGLView view = pass.view;
        view.camera = &margin.Camera();
        const QelPassInput wider = {pass.scene, view, pass.target, pass.caches};
        QelDrawScene(wider, *mode, FilterFor(wider), *QelMakeMaterialBinder(wider, *mode));
    }
}

void QelGLRenderer::DrawFaces(const QelPassInput& pass, const QelRenderMode& mode) {
    const QelGLDebugGroup group("Faces");
    const QelFaceFilter filter = FilterFor(pass);
    const QelMaterialShare share = QelGLSortedTransparencyHandler::ShareBefore(pass, mode);
    QelDrawScene(pass, mode, filter, *QelMakeMaterialBinder(pass, mode, share));
    DrawCatchers(pass, mode); // one sees the ground through glass
    const QelGLDebugGroup seeThrough("See-through faces");
    fTransparency.Draw(pass, mode, filter);
}

void QelGLRenderer::DrawThroughLens(const QelPassInput& pass,
                                    const QelGLDepthOfField::DrawScene& drawScene) {
    const QelGLDebugGroup group("Depth of field");
    fDepthOfField.Draw(pass, drawScene);
}

void QelGLRenderer::DrawTextureSpace(const QelPassInput& pass, const QelSideLook& side) {
    const QelGLDebugGroup group("Texture space");
    const uint64_t style = pass.scene.state->currentRenderSettings.face_style;
    if (style == k3DStyleFaceIDs || style == k3DStyleUnlitTexture) return fTextureSpace.Draw(pass);
    QelDrawUnrolled(pass, side);
}

void QelGLRenderer::SceneChanged() {
    fCutOutline.Invalidate();
    fShadows.Invalidate();
    fTransparency.RequestSort();
    fMirror.SceneChanged();
}

void QelGLRenderer::VolumeChanged() { fVolume.Invalidate(); }

void QelGLRenderer::UpdateTexture(const QelTextureKey& key, const QelSceneInput& scene) {
    fShadows.Invalidate(); // it may have holes elsewhere
    fVolume.UpdateTexture(scene, key);
}

void QelGLRenderer::ReleaseShadows() { fShadows.Release(); }
