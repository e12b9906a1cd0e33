#include "engine/plan/QelFrameRecord.h"

#include "records/RenderRecord.h"

namespace {

// All that a frame tells the host, but for the picture.
void Answer(const RenderRecord& frame, RenderRecord* host) {
    host->shadersCompiled = frame.shadersCompiled;
    host->progressFunction = frame.progressFunction;
    // Where the axis widget is, for the host's pointer.
    host->overlayState.currentWidgetRenderSettings = frame.overlayState.currentWidgetRenderSettings;

    const QelRenderState& state = frame.renderState;
    QelRenderState& answer = host->renderState;
    answer.canvasControls = state.canvasControls;
    answer.currentRenderSettings.face_style = state.currentRenderSettings.face_style;
    answer.clipPlane.drawPlane = state.clipPlane.drawPlane;
    answer.objectPlacement.scales = state.objectPlacement.scales;
    answer.initialBoundingBox = state.initialBoundingBox;
    answer.viewRect = state.viewRect;
    answer.focusDepth = state.focusDepth;
    answer.vertexBuffersDirty = state.vertexBuffersDirty;
    answer.faceIDsInBoundingBoxMode = state.faceIDsInBoundingBoxMode;
    // Whether the host is to call for further passes.
    answer.renderQuality = state.renderQuality;
    answer.progressivePass = state.progressivePass;
    answer.zuzTileStats = state.zuzTileStats;
}

} // namespace

QelFrameRecord::QelFrameRecord(const QelBoundRecord& host)
    : fHost(*host.record), fOwn(std::make_unique<RenderRecord>(fHost)), fBound(host) {
    fBound.record = fOwn.get();
    fBound.state = &fOwn->renderState;
}

QelFrameRecord::~QelFrameRecord() { Answer(*fOwn, &fHost); }

void QelFrameRecord::AnswerPicture() {
    const QelRect area = fHost.drawBuffer.allTileRect;
    fHost.drawBuffer = fOwn->drawBuffer;
    fHost.drawBuffer.allTileRect = area;
}
