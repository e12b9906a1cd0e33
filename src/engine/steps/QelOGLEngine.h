// Draws frames with OpenGL, through a renderer that needn't know about contexts and buffers.
// For clients, as all of this folder.
#pragma once

#include <memory>

#include "engine/plan/QelFramePlan.h"
#include "engine/steps/QelEngineBase.h"
#include "engine/steps/QelOGLRendererBase.h"
#include "gl/context/QelGLContextManager.h"

class QelOGLEngine : public QelEngineBase {
public:
    explicit QelOGLEngine(std::unique_ptr<QelOGLRendererBase> renderer);
    ~QelOGLEngine() override;

protected:
    void DoBeginRender() override; // makes the context current and the view empty
    void DoRender() override;
    void DoEndRender() override; // the host has its context back, whatever happened

    virtual void UpdateContext();
    virtual void AnalyzeRenderSettings(); // decides how the pixels reach the host

    QelGLContextManager fContext;
    QelFramePlan fPlan;
    uint32_t fPostProcessing = 0; // QelPostProcessing

private:
    std::unique_ptr<QelGLCacher> fCaches;
    std::unique_ptr<QelOGLRendererBase> fRenderer;
};
