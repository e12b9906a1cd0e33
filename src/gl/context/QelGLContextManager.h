// Chooses the OpenGL context that the engine draws in, checks whether the graphics card is good
// enough, and sets up and restores OpenGL's state around every render:
//
//     UpdateFromRenderRecord(record);        // for each record
//     CheckContext(startShaders);            // once; throws when OpenGL can't be used
//     Activate(true); ... RestoreContext();  // for each call of the host
//     ReleaseContext();                      // the next check begins anew
//
// There are three ways to draw. With a buffer for the pixels, into a framebuffer of ours, in the
// host's context or in one of our own; without one, straight into the framebuffer that the host has
// bound.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>

#include "gl/context/QelGLExtraBuffer.h"
#include "gl/context/QelGLHostState.h"
#include "gl/context/QelGLKnownContexts.h"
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

    // Whether the host lends the context that is current, and the engine can draw there: it needs
    // the fixed functions. Ask it while no context is active.
    bool IsHostContextUsable() const;
    // Whether the objects that were made for this manager can be reached. The host may have closed
    // their window, or opened another one.
    bool HasObjects() const;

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
    bool IsActive() const { return fIsActive; }
    // Whether the host sees what is drawn without a buffer for the pixels.
    bool HasScreen() const;
    // Binds an offscreen picture of at least this size, even if the host's framebuffer is in use.
    // What was drawn there before stays. The next Activate() binds the same one.
    void BindOffscreenBuffers(int width, int height);
    // Gives the host back its context and all that it had set there.
    void RestoreContext();
    // Deletes what OpenGL holds for this object.
    void ReleaseContext();
    // Runs a step that does nothing but give objects up. Those that can't be reached are deleted
    // when their context is current again.
    void GiveUp(const std::function<void()>& step);

    const QelGLSupports& ContextSupports() const { return fSupports; }
    bool HasOffscreenFramebuffer() const { return fOffscreenBuffers[fPicture] != nullptr; }

    // Materials are to take less of the card's memory.
    void DoubleTextureShrinkFactors();

    // None without a depth buffer, or while the buffer is borrowed already.
    std::optional<QelGLExtraBuffer::Loan> BorrowExtraBuffer();

private:
    struct OffscreenBuffers {
        explicit OffscreenBuffers(int side);

        QelGLFramebuffer framebuffer;
        QelGLRenderbuffer color, depth;
    };

    void InitContext();
    void Enter();
    void MakeOwnContextCurrent();
    void LeaveOwnContext();
    void BindPicture();
    int SideOf(size_t picture) const;
    void PrepareDepthBuffer();
    bool LendDepthBuffer();
    void TakeDepthBufferBack();

    QelGLSupports fSupports;
    bool fFirstCheck = true;
    bool fInHostContext = false;
    bool fIsActive = false;

    // From the record.
    bool fOffScreen = false; // the picture is read back
    int fScreenBufferWidth = 0, fScreenBufferHeight = 0;
    uint32_t fHostDepthBufferID = 0; // to be used instead of ours; 0: none
    int fHostGLState = 0;

    QelGLBinding fHostBinding; // to be current again after the render
    bool fIsOwnCurrent = false;
    std::unique_ptr<QelGLOffscreenContext> fOffscreenContext;
    // Squares, each twice as wide as the one before: software drivers visit all of a framebuffer,
    // which takes longer than to draw a small picture.
    std::array<std::unique_ptr<OffscreenBuffers>, 6> fOffscreenBuffers;
    size_t fPicture = 0; // the one in use
    std::unique_ptr<QelGLTexture2D> fDepthBuffer;
    QelGLExtraBuffer fExtraBuffer;
    std::optional<QelGLHostState> fHostState;
    QelGLKnownContexts fContexts;
    bool fDepthBufferLent = false; // the host's framebuffer has it
};
