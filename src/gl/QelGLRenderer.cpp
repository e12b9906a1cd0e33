#include "gl/QelGLRenderer.h"

#include "gl/cache/QelGLCacher.h"
#include "gl/materials/QelMaterialBinders.h"
#include "gl/passes/QelDrawBackground.h"
#include "gl/passes/QelDrawCatchers.h"
#include "gl/passes/QelDrawCut.h"
#include "gl/passes/QelDrawMirrorImage.h"
#include "gl/passes/QelDrawScene.h"
#include "gl/texturespace/QelDrawUnrolled.h"
#include "records/QelRenderState.h"

namespace {

QelFaceFilter FilterFor(const QelGLPass& pass) {
    QelFaceFilter filter(pass.scene, pass.target);
    const std::span<const QelMesh* const> inTile = pass.caches.MeshesInTile();
    filter.meshesInTile.assign(inTile.begin(), inTile.end());
    return filter;
}

} // namespace

void QelGLRenderer::DrawShadowMaps(const QelGLPass& pass) { fShadows.Update(pass); }

void QelGLRenderer::DrawBackground(const QelGLPass& pass) { QelDrawBackground(pass, 1); }

void QelGLRenderer::DrawCut(const QelGLPass& pass) { QelDrawCut(pass); }

void QelGLRenderer::DrawSide(const QelGLPass& pass, const QelRenderPasses& side) {
    if (side.volume) return fVolume.Draw(pass, *side.volume);
    if (side.faces) DrawFaces(pass, *side.faces);
    for (const auto& mode : {side.lines, side.points})
        if (mode) QelDrawScene(pass, *mode, FilterFor(pass), *QelMakeMaterialBinder(pass, *mode));
    if (side.faces && side.faces->exactColors) return;
    const std::optional<QelMirrorImage> mirror = QelDrawMirrorImage(pass, side);
    QelDrawCatchers(pass, side, mirror ? &*mirror : nullptr);
}

void QelGLRenderer::DrawFaces(const QelGLPass& pass, const QelRenderMode& mode) {
    const QelFaceFilter filter = FilterFor(pass);
    const bool sorted = fTransparency.Serves(pass, mode);
    const auto share = sorted ? QelMaterialShare::kSolid : QelMaterialShare::kAll;
    QelDrawScene(pass, mode, filter, *QelMakeMaterialBinder(pass, mode, share));
    if (sorted) fTransparency.Draw(pass, mode, filter);
}

void QelGLRenderer::DrawTextureSpace(const QelGLPass& pass, const QelRenderPasses& side) {
    const uint64_t style = pass.scene.state->currentRenderSettings.face_style;
    if (style == k3DStyleFaceIDs || style == k3DStyleUnlitTexture) return fTextureSpace.Draw(pass);
    QelDrawUnrolled(pass, side);
}

void QelGLRenderer::SceneChanged() {
    fShadows.Invalidate();
    fTransparency.RequestSort();
}

void QelGLRenderer::VolumeChanged() { fVolume.Invalidate(); }

void QelGLRenderer::Release() {
    fShadows.Release();
    fTransparency.Release();
    fVolume.Release();
    fTextureSpace.Release();
}
