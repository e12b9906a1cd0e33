// A frame in steps that can be overridden. Choose this room for a renderer of your own, or for a
// quick look at a scene: QelOGLEngine sees to the context, the view and the host's pixels, and the
// renderer only draws. For all that the editor shows, with materials, shadows, several views and
// controls, choose QelEngine.
//
//     QelOGLEngine engine(std::make_unique<QelSimpleVertexBufferRenderer>());
//     engine.SetRenderRecord(record);
//     engine.Render();
//
// This folder is for clients; nothing in the library calls it.
#pragma once

#include "records/engine/QelErrorCode.h"
#include "scene/frame/QelBoundRecord.h"

class QelEngineBase {
public:
    QelEngineBase() = default;
    virtual ~QelEngineBase() = default;
    QelEngineBase(const QelEngineBase&) = delete;
    QelEngineBase& operator=(const QelEngineBase&) = delete;

    // Before each frame, since the host may have changed anything in it. Also ends an error.
    virtual void SetRenderRecord(RenderRecord* record);

    // Begins, draws and ends a frame. After an error only the end follows, and the host's buffer is
    // empty.
    QelErrorCode Render();
    QelErrorCode GetError() const { return fError; }

protected:
    // The steps fail by an exception.
    virtual void DoBeginRender() {}
    virtual void DoRender() {}
    virtual void DoEndRender() {}

    QelBoundRecord fBound;

private:
    using Step = void (QelEngineBase::*)();
    void Run(Step step);
    void CheckTarget();

    QelErrorCode fError = QEL_ERROR_NONE;
    bool fHasTarget = false; // a buffer whose pixels can be written
};
