#include "engine/steps/QelOGLEngine.h"

#include <GL/glew.h>

#include "base/QelMemory.h"
#include "engine/pixels/QelReadBack.h"
#include "engine/plan/QelDescribeFrame.h"
#include "engine/plan/QelMainCamera.h"
#include "engine/plan/QelPlanFrame.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/passes/view/QelClearView.h"
#include "records/RenderRecord.h"

QelOGLEngine::QelOGLEngine(std::unique_ptr<QelOGLRendererBase> renderer)
    : fRenderer(std::move(renderer)) {}

QelOGLEngine::~QelOGLEngine() {
    fContext.GiveUp([this] {
        fRenderer.reset();
        fCaches.reset();
    });
}

void QelOGLEngine::UpdateContext() {
    fContext.UpdateFromRenderRecord(*fBound.record);
    if (fCaches && fContext.NeedsNewContext()) {
        fContext.GiveUp([this] {
            fRenderer->ReleaseGLResources();
            fCaches.reset();
        });
        fContext.ReleaseContext();
    }
    fContext.CheckContext([] { return true; }); // a renderer may do without programs
}

void QelOGLEngine::AnalyzeRenderSettings() {
    fPlan = QelPlanFrame(fBound, {.usable = true});
    fPostProcessing = QelPlanPostProcessing(fBound, fPlan, false);
    fPlan.needsGL = true; // also for a record that asks for the ray tracer
    if (!QelFitsOffscreenBuffer(fPlan, fBound.record->drawBuffer))
        QelRefuse("The tile is larger than the offscreen buffer");
}

void QelOGLEngine::DoBeginRender() {
    UpdateContext();
    if (!fContext.Activate(true)) throw ExceptionOGL("There is nothing to draw with");
    AnalyzeRenderSettings();
    if (fBound.record->drawBuffer.pixels) {
        const auto [height, width] = QelGetOffscreenSize(fPlan, fBound.record->drawBuffer);
        fContext.BindOffscreenBuffers(width, height);
    } else if (!fContext.HasScreen()) {
        QelRefuse("The host lends no OpenGL context that shows the picture");
    }
    QelClearView(*fBound.record,
                 QelDescribeTarget(*fBound.record, fPostProcessing, fContext.ContextSupports()));
}

void QelOGLEngine::DoRender() {
    if (!fBound.displayList) QelRefuse("There is no display list");
    QelDrawBuffer& buffer = fBound.record->drawBuffer;
    const QelSceneInput scene = QelDescribeScene(fBound);
    const QelGLTarget target =
        QelDescribeTarget(*fBound.record, fPostProcessing, fContext.ContextSupports());
    const QelGLCamera camera = QelMakeMainCamera(fBound);
    QelGLView view;
    view.camera = &camera;
    if (!fCaches) fCaches = std::make_unique<QelGLCacher>();
    fCaches->Refresh(scene, buffer, &fContext);
    {
        const QelGLAttributeGuard attributes(GL_ALL_ATTRIB_BITS); // it may leave them as it likes
        const QelGLMatrixGuard matrices;
        fRenderer->Render({scene, view, target, *fCaches});
    }
    QelGLErrorCheckpoint();
    QelReadBackColors(buffer, fPostProcessing);
}

void QelOGLEngine::DoEndRender() { fContext.RestoreContext(); }
