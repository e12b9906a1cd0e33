#include "engine/steps/QelRaytraceEngine.h"

#include "engine/plan/QelMainCamera.h"
#include "records/RenderRecord.h"

void QelRaytraceEngine::DoRender() {
    const QelGLCamera camera = QelMakeMainCamera(fBound);
    QelGLView view;
    view.camera = &camera;
    fTracer.Draw(fBound, {}, view, fBound.state->currentRenderSettings, fBound.record->drawBuffer);
}
