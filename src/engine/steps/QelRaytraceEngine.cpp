#include "engine/steps/QelRaytraceEngine.h"

#include "base/QelAssert.h"
#include "base/QelMemory.h"
#include "engine/plan/QelMainCamera.h"
#include "engine/plan/QelPlanFrame.h"
#include "records/RenderRecord.h"
#include "scene/settings/QelRenderStyles.h"

void QelRaytraceEngine::DoRender() {
    if (!QEL_ASSERT(QelRenderStateIsRaytraced(*fBound.state),
                    "The ray tracer doesn't know this style"))
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    const QelGLCamera camera = QelMakeMainCamera(fBound);
    QelGLView view;
    view.camera = &camera;
    fTracer.BeginCall();
    // A cancel is no error: the host asked for it, and has what was done until then.
    fTracer.Draw(fBound, QelPlanFrame(fBound, {}),
                 {QelLayer::kTraced, &fBound.state->currentRenderSettings, view},
                 fBound.record->drawBuffer);
}
