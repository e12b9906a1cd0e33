#include "engine/QelControlsPass.h"

#include "engine/QelGLFrame.h"
#include "gl/cache/QelGLCacher.h"
#include "overlay/QelOverlayPass.h"
#include "records/RenderRecord.h"
#include "scene/frame/QelBoundRecord.h"

namespace {

uint32_t EnvironmentTexture(const QelGLCacher& caches) {
    const QelImageBasedLight* light = caches.Surroundings().Light();
    return light && light->image ? light->image->GLID() : kQelGLNoObject;
}

} // namespace

void QelControlsPass::Draw(const QelBoundRecord& bound, const QelGLCamera& camera,
                           const QelGLFrame& frame, QelGLContextManager& context) {
    if (!fRenderer)
        fRenderer = std::make_unique<QelGLOverlayRenderer>(bound.state->shaderProviderFunction);
    const auto drawSceneDepth = [&] {
        QelGLView view;
        view.camera = &camera;
        QelRenderPasses side;
        side.faces.emplace();
        side.faces->shading = k3DStyleDepthNoColor;
        side.faces->lit = false;
        frame.renderer.DrawSide(frame.PassFor(view), side);
    };
    QelDrawOverlayPass(*fRenderer, *bound.record, camera,
                       {context, drawSceneDepth, EnvironmentTexture(frame.caches)});
}

void QelControlsPass::Release(RenderRecord* record) {
    if (fRenderer && record) QelWithdrawControls(*fRenderer, *record);
    fRenderer.reset();
}
