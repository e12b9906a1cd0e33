#include "engine/steps/QelEngineBase.h"

#include <exception>
#include <new>

#include "base/QelLog.h"
#include "base/QelMemory.h"

void QelEngineBase::SetRenderRecord(RenderRecord* record) {
    fBound = QelReadSceneForFrame(QelBindRecord(record));
    fError = QEL_ERROR_NONE;
}

QelErrorCode QelEngineBase::Render() {
    for (const Step step : {&QelEngineBase::DoBeginRender, &QelEngineBase::DoRender})
        if (!fError) Run(step);
    Run(&QelEngineBase::DoEndRender);
    return fError;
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
