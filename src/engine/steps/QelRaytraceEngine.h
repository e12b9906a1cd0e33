// Frames by the ray tracer, in one step. For clients, as all of this folder.
#pragma once

#include "engine/passes/QelRaytracePass.h"
#include "engine/steps/QelEngineBase.h"

class QelRaytraceEngine : public QelEngineBase {
protected:
    void DoRender() override;

private:
    QelRaytracePass fTracer{nullptr}; // there is one view, which has the host's own background
};
