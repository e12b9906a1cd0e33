#include "engine/steps/QelEngineBase.h"

#include <exception>
#include <new>

#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "engine/pixels/QelFrameTarget.h"
#include "engine/plan/QelPlanFrame.h"
#include "records/RenderRecord.h"

void QelEngineBase::SetRenderRecord(RenderRecord* record) {
    fBound = QelReadSceneForFrame(QelBindRecord(record));
    fError = QEL_ERROR_NONE;
    fHasTarget = false;
}

QelErrorCode QelEngineBase::Render() {
    for (const Step step :
         {&QelEngineBase::CheckTarget, &QelEngineBase::DoBeginRender, &QelEngineBase::DoRender})
        if (!fError) Run(step);
    Run(&QelEngineBase::DoEndRender);
    if (fError && fHasTarget) QelFillEmpty(fBound.record->drawBuffer);
    return fError;
}

void QelEngineBase::CheckTarget() {
    QelCheckDrawBuffer(fBound.record->drawBuffer);
    fHasTarget = true;
}

void QelEngineBase::Run(Step step) {
    try {
        if (!fBound.record) QelRefuse("There is no render record");
        (this->*step)();
    } catch (const qel_exception& exception) {
        fError = exception.code;
    } catch (const std::bad_alloc&) {
        QelSetMemoryError(&fError);
    } catch (const std::exception& exception) {
        QelLogPrint("ERROR: OpenGL failed in a step of the frame: %s\n", exception.what());
        fError = QEL_ERROR_OPENGL;
    }
}
