// The steps of a frame in which the controls and the scene take turns.
#include "base/QelTemporarily.h"
#include "engine/QelEngine.h"
#include "engine/views/QelCameraView.h"
#include "records/RenderRecord.h"

QelPicturePlace QelEngine::DrawSingleView(const QelBoundRecord& bound, QelCameraView& cameraView,
                                          QelGLFrame* frame, const QelGLView& view) {
    QelDrawBuffer& buffer = bound.record->drawBuffer;
    const QelOverlayState& overlay = bound.record->overlayState;
    if (!overlay.printVolumeView || !frame) return cameraView.Draw(view, buffer);

    QelRenderState& state = *bound.state;
    // The printer's room is the background.
    const QelTemporarily<int32_t> noPicture(state.backgroundImageCount, 0);
    const QelTemporarily<uint8_t> noSky(state.backgroundFromIBL, 0);
    uint64_t& style = state.currentRenderSettings.face_style;
    QelPicturePlace place = QelPicturePlace::kNowhere;
    {
        const uint64_t shown = overlay.printVolumeDepthOnly ? k3DStyleDepthNoColor : style;
        const QelTemporarily<uint64_t> forScene(style, shown);
        fControls.DrawPrintVolume(bound, *view.camera, *frame,
                                  [&] { place = cameraView.Draw(view, buffer); });
    }
    style = k3DStyleSmooth; // the room has colours, whatever the scene was drawn for
    return place;
}

QelPicturePlace QelEngine::DrawTextureSpace(const QelBoundRecord& bound, QelGLFrame* frame,
                                            const QelGLCamera& camera) {
    QelPicturePlace place = QelPicturePlace::kNowhere;
    const auto draw = [&] {
        place = fTextureSpacePass.Draw(bound, DescribeScene(bound), frame, camera);
    };
    if (frame)
        fControls.DrawTextureSpace(bound, camera, *frame, fGL.Context(), draw);
    else
        draw();
    return place;
}
