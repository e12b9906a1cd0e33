// Chooses the OpenGL context that the engine draws in, checks whether the graphics card is good
// enough, and sets up and restores OpenGL's state around every render:
//
//     UpdateFromRenderRecord(record);        // for each record
//     CheckContext(startShaders);            // once; throws when OpenGL can't be used
//     Activate(true); ... RestoreContext();  // for each render
//     ReleaseContext();                      // the next check begins anew
//
// There are three ways to draw. With a buffer for the pixels, into a framebuffer of 2048 x 2048
// pixels, in the host's context or in one of our own; without one, straight into the framebuffer
// that the host has bound.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "gl/context/QelGLExtraBuffer.h"
#include "gl/context/QelGLGuards.h"
#include "gl/context/QelGLOffscreenContext.h"
#include "gl/context/QelGLSupports.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"

struct RenderRecord;

// Width and height of the picture that is read back: the largest tile.
constexpr int kQelOffscreenBufferSize = 2048;

class QelGLContextManager {
public:
    QelGLContextManager() = default;
    ~QelGLContextManager();
    QelGLContextManager(const QelGLContextManager&) = delete;
    QelGLContextManager& operator=(const QelGLContextManager&) = delete;

    void UpdateFromRenderRecord(const RenderRecord& record);

    // False when there was nothing left to do. `startShaders` compiles the first programs, and
    // returns whether the card accepts them. Afterwards the engine's context is current, until
    // RestoreContext(). Throws ExceptionOGL, with the host's context current.
    bool CheckContext(const std::function<bool()>& startShaders);
    bool NeedsCheck() const { return fFirstCheck; }

    // Nothing is drawn from now on.
    void DisableOpenGL();

    // Makes the engine's context current. With `attachBuffers` there is a picture to draw into,
    // too. False when there is nothing to draw with.
    bool Activate(bool attachBuffers);
    // Binds the offscreen picture, even if the host's framebuffer is in use.
    void BindOffscreenBuffers();
    // Gives the host back its context and all that it had set there.
    void RestoreContext();
    // Deletes what OpenGL holds for this object.
    void ReleaseContext();

    const QelGLSupports& ContextSupports() const { return fSupports; }
    bool HasOffscreenFramebuffer() const { return fOffscreenBuffers != nullptr; }

    // Materials are to take less of the card's memory.
    void DoubleTextureShrinkFactors();

    // None without a depth buffer, or while the buffer is borrowed already.
    std::optional<QelGLExtraBuffer::Loan> BorrowExtraBuffer();

private:
    // What the host had set in its context before the engine draws there.
    struct HostState {
        HostState();
        ~HostState();

        const QelGLFramebufferGuard framebuffer;
        const QelGLMatrixGuard matrices;
        int program = 0;
    };
    struct OffscreenBuffers {
        OffscreenBuffers();

        QelGLFramebuffer framebuffer;
        QelGLRenderbuffer color, depth;
    };

    void InitContext();
    void MakeOwnContextCurrent();
    void PrepareDepthBuffer();
    bool LendDepthBuffer();
    void TakeDepthBufferBack();

    QelGLSupports fSupports;
    bool fFirstCheck = true;
    bool fInHostContext = false;

    // From the record.
    bool fOffScreen = false; // the picture is read back
    int fScreenBufferWidth = 0, fScreenBufferHeight = 0;
    uint32_t fHostDepthBufferID = 0; // to be used instead of ours; 0: none
    int fHostGLState = 0;

    QelGLBinding fHostBinding; // to be current again after the render
    std::unique_ptr<QelGLOffscreenContext> fOffscreenContext;
    std::unique_ptr<OffscreenBuffers> fOffscreenBuffers;
    std::unique_ptr<QelGLTexture2D> fDepthBuffer;
    QelGLExtraBuffer fExtraBuffer;
    std::optional<HostState> fHostState;
    bool fDepthBufferLent = false; // the host's framebuffer has it
};
