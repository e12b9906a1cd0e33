#include "engine/passes/QelTextureSpacePass.h"

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "engine/pixels/QelFrameTarget.h"
#include "engine/plan/QelSideLook.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/texturespace/QelReverseProjection.h"
#include "math/shapes/QelRectangle.h"
#include "records/RenderRecord.h"
#include "records/engine/QelErrorCode.h"

namespace {

// Calls `draw` with the host's buffer, its rows dense and from the top down. `bits` are those of a
// channel as they are drawn, which may be fewer than the host has room for.
template <class Draw>
void DrawInMemory(QelDrawBuffer& buffer, int bits, Draw draw) {
    const int rowBytes = WidthOf(buffer.tileRect) * (bits / 8) * 4;
    buffer.rowBytes = buffer.rowBytes < 0 ? -rowBytes : rowBytes;
    const QelTopDownRows upright(buffer);
    QelDrawBuffer drawn = buffer;
    drawn.bitsPerPixel = bits;
    draw(drawn);
}

void Paint(const QelBoundRecord& bound, const QelSceneInput& scene, const QelGLCamera& camera) {
    QelLogPrint("*** Reverse texture mapping ***\n");
    QelDrawBuffer& buffer = bound.record->drawBuffer;
    const int bits = buffer.bitsPerPixel;
    const QelDrawBuffer& stroke = bound.state->paintBuffer;
    const bool fits = (bits == 8 || bits == 16 || bits == 32) && stroke.bitsPerPixel == bits;
    if (!QEL_ASSERT(fits, "The paint and the texture have different bit depths") ||
        !QEL_ASSERT(IsWithinReach(stroke.tileRect), "The stroke lies too far out"))
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    QelGLCamera painter = camera; // it sees the stroke, not the texture
    painter.SetViewParameters(stroke);
    DrawInMemory(buffer, buffer.bitsPerPixel,
                 [&](const QelDrawBuffer& texture) { QelProjectPaint(scene, painter, texture); });
}

} // namespace

QelPicturePlace QelTextureSpacePass::Draw(const QelBoundRecord& bound, const QelSceneInput& scene,
                                          const QelGLFrame* frame, const QelGLCamera& camera) {
    const QelRenderState& state = *bound.state;
    const QelRenderSettings& settings = state.currentRenderSettings;
    const bool inMemory = bound.record->drawBuffer.pixels;
    if (QelSceneIsVolume(bound.scene)) return QelPicturePlace::kNowhere;
    if (settings.projection == QEL_PROJECT_REVERSE_TEXTURE) {
        if (!inMemory) return QelPicturePlace::kNowhere;
        Paint(bound, scene, camera);
        return QelPicturePlace::kMemory;
    }
    if (!frame) return inMemory ? DrawWithoutGL(bound, scene) : QelPicturePlace::kNowhere;

    QelGLView view;
    view.camera = &camera;
    frame->renderer.DrawTextureSpace(
        frame->PassFor(view), QelCollectSideLook(settings, state.textureType, state.renderQuality));
    return QelPicturePlace::kFramebuffer;
}

QelPicturePlace QelTextureSpacePass::DrawWithoutGL(const QelBoundRecord& bound,
                                                   const QelSceneInput& scene) {
    const uint64_t style = bound.state->currentRenderSettings.face_style;
    if (!QEL_ASSERT(style == k3DStyleFaceIDs || style == k3DStyleUnlitTexture,
                    "Without OpenGL this style has no picture in texture space"))
        return QelPicturePlace::kNowhere;
    DrawInMemory(bound.record->drawBuffer, 8,
                 [&](const QelDrawBuffer& texture) { fSoftware.Draw(scene, texture); });
    return QelPicturePlace::kMemory;
}
