#include "engine/plan/QelFrameRecord.h"

#include <cstring>

#include "records/RenderRecord.h"

namespace {

// The host's callbacks may have changed what the frame left alone: a person goes on working while
// the picture is made.
template <class Field>
void Answer(const Field& before, const Field& after, Field* host) {
    if (std::memcmp(&before, &after, sizeof after) != 0) *host = after;
}

// All that a frame tells the host, but for the picture.
void Answer(const RenderRecord& before, const RenderRecord& after, RenderRecord* host) {
    Answer(before.shadersCompiled, after.shadersCompiled, &host->shadersCompiled);
    Answer(before.progressFunction, after.progressFunction, &host->progressFunction);
    // Where the axis widget is, for the host's pointer.
    Answer(before.overlayState.currentWidgetRenderSettings,
           after.overlayState.currentWidgetRenderSettings,
           &host->overlayState.currentWidgetRenderSettings);

    const QelRenderState &was = before.renderState, &is = after.renderState;
    QelRenderState& answer = host->renderState;
    Answer(was.canvasControls, is.canvasControls, &answer.canvasControls);
    Answer(was.currentRenderSettings.face_style, is.currentRenderSettings.face_style,
           &answer.currentRenderSettings.face_style);
    Answer(was.clipPlane.drawPlane, is.clipPlane.drawPlane, &answer.clipPlane.drawPlane);
    Answer(was.objectPlacement.scales, is.objectPlacement.scales, &answer.objectPlacement.scales);
    Answer(was.initialBoundingBox, is.initialBoundingBox, &answer.initialBoundingBox);
    Answer(was.viewRect, is.viewRect, &answer.viewRect);
    Answer(was.focusDepth, is.focusDepth, &answer.focusDepth);
    Answer(was.vertexBuffersDirty, is.vertexBuffersDirty, &answer.vertexBuffersDirty);
    Answer(was.faceIDsInBoundingBoxMode, is.faceIDsInBoundingBoxMode,
           &answer.faceIDsInBoundingBoxMode);
    // Whether the host is to call for further passes.
    Answer(was.renderQuality, is.renderQuality, &answer.renderQuality);
    Answer(was.progressivePass, is.progressivePass, &answer.progressivePass);
    Answer(was.zuzTileStats, is.zuzTileStats, &answer.zuzTileStats);
}

} // namespace

QelFrameRecord::QelFrameRecord(const QelBoundRecord& host)
    : fHost(*host.record),
      fBefore(std::make_unique<RenderRecord>(fHost)),
      fOwn(std::make_unique<RenderRecord>(fHost)),
      fBound(host) {
    fBound.record = fOwn.get();
    fBound.state = &fOwn->renderState;
}

QelFrameRecord::~QelFrameRecord() { Answer(*fBefore, *fOwn, &fHost); }

void QelFrameRecord::AnswerPicture() {
    const QelRect area = fHost.drawBuffer.allTileRect;
    fHost.drawBuffer = fOwn->drawBuffer;
    fHost.drawBuffer.allTileRect = area;
}
