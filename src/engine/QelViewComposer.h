// Mixes several views into one picture where the ray tracer's own camera can't: row by row, or by
// the colours of a pixel.
#pragma once

#include "engine/QelCameraView.h"

class QelGLCamera;

// The camera of one of several views; the first is the rightmost.
QelGLCamera QelMakeEyeCamera(const QelGLCamera& camera, int index, int count,
                             const QelRenderSettings& settings);

class QelViewComposer {
public:
    static bool IsNeededFor(const QelRenderSettings& settings);

    QelViewComposer(QelCameraView& cameraView, QelRenderState& state)
        : fCameraView(cameraView), fState(state) {}

    // At interactive quality: later passes would mix the views with each other. The picture has
    // bytes, also in a buffer for floats.
    QelPicturePlace Draw(const QelGLCamera& camera, QelDrawBuffer& into);

private:
    QelCameraView& fCameraView;
    QelRenderState& fState;
};
