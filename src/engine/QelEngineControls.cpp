// The steps of a frame in which the controls and the scene take turns.
#include "base/QelTemporarily.h"
#include "engine/QelEngine.h"
#include "engine/views/QelCameraView.h"
#include "records/RenderRecord.h"

QelPicturePlace QelEngine::DrawSingleView(QelCameraView& cameraView, QelGLFrame* frame,
                                          const QelGLView& view) {
    QelRenderState& state = *fBound.state;
    QelDrawBuffer& buffer = fBound.record->drawBuffer;
    const QelOverlayState& overlay = fBound.record->overlayState;
    if (!overlay.printVolumeView || !frame) return cameraView.Draw(view, buffer);

    // The printer's room is the background.
    const QelTemporarily noPicture(state.backgroundImageCount,
                                   decltype(state.backgroundImageCount){});
    const QelTemporarily<uint8_t> noSky(state.backgroundFromIBL, 0);
    uint64_t& style = state.currentRenderSettings.face_style;
    const uint64_t shown = overlay.printVolumeDepthOnly ? uint64_t{k3DStyleDepthNoColor} : style;
    style = k3DStyleSmooth; // as the host finds it afterwards
    const QelTemporarily<uint64_t> styleOfView(style, shown);
    QelPicturePlace place = QelPicturePlace::kNowhere;
    fControls.DrawPrintVolume(fBound, *view.camera, *frame,
                              [&] { place = cameraView.Draw(view, buffer); });
    return place;
}

QelPicturePlace QelEngine::DrawTextureSpace(QelGLFrame* frame, const QelGLCamera& camera) {
    QelPicturePlace place = QelPicturePlace::kNowhere;
    const auto draw = [&] {
        place = fTextureSpacePass.Draw(fBound, DescribeScene(), frame, AskGL(), camera);
    };
    if (frame)
        fControls.DrawTextureSpace(fBound, camera, *frame, fGL.Context(), draw);
    else
        draw();
    return place;
}
