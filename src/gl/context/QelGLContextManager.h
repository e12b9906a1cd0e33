// The OpenGL context that the engine draws in: one of its own, so that whatever the host has set in
// its context neither changes a picture nor gets lost. It shares textures and buffers with the
// host's, and draws a picture without a buffer for the pixels straight into what the host has
// bound.
//
//     UpdateFromRenderRecord(record);        // for each record
//     CheckContext(startShaders);            // once; throws when OpenGL can't be used
//     Activate(true); ... RestoreContext();  // for each call of the host
//     ReleaseContext();                      // the next check begins anew
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>

#include "gl/context/QelGLExtraBuffer.h"
#include "gl/context/QelGLHostScreen.h"
#include "gl/context/QelGLOffscreenContext.h"
#include "gl/context/QelGLSupports.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "platform/gl/QelHostCall.h"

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
    // returns whether the card accepts them. Throws ExceptionOGL. The host has its own context back
    // in any case.
    bool CheckContext(const std::function<bool()>& startShaders);
    bool NeedsCheck() const { return fFirstCheck; } // for clients

    // Nothing is drawn from now on.
    void DisableOpenGL();

    // The host has closed its display, or wants the picture on a screen that this context doesn't
    // reach: release it.
    bool NeedsNewContext() const;
    // Makes the engine's context current. With `attachBuffers` there is a picture to draw into,
    // too. False when there is nothing to draw with.
    bool Activate(bool attachBuffers);
    bool IsActive() const {
        return fContext && QelGLIsCurrent(fContext->Binding()) && fContext->Exists();
    }
    // Whether the host sees what is drawn without a buffer for the pixels.
    bool HasScreen() const;
    // Binds an offscreen picture of at least this size, even if the host's framebuffer is in use.
    // What was drawn there before stays. The next Activate() binds the same one.
    void BindOffscreenBuffers(int width, int height);
    // The host has its own context back.
    void RestoreContext();
    // Deletes what OpenGL holds for this object.
    void ReleaseContext();
    // Runs a step that gives objects up, with the engine's context current.
    void GiveUp(const std::function<void()>& step);

    const QelGLSupports& ContextSupports() const { return fSupports; }
    // For clients.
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

    bool IsForScreen() const;
    bool SharesWithCurrent() const;
    void InitContext();
    void Enter(bool isForScreen);
    void BindPicture();
    void BindScreen();
    int SideOf(size_t picture) const;
    void PrepareDepthBuffer();

    QelGLSupports fSupports;
    bool fFirstCheck = true;

    // From the record.
    bool fOffScreen = false; // the picture is read back
    int fScreenBufferWidth = 0, fScreenBufferHeight = 0;
    uint32_t fHostDepthBufferID = 0; // to be used instead of ours; 0: none
    int fHostGLState = 0;

    std::unique_ptr<QelGLOffscreenContext> fContext;
    void* fMark = nullptr;     // a sync object, which contexts see that share their objects
    void* fStranger = nullptr; // the host's context, if it can't share them: another try won't help
    QelGLBinding fHostBinding; // to be current again after the render
    std::optional<QelGLVisit> fVisit; // while ours is current
    std::optional<QelGLHostScreen> fScreen;
    // Squares, each twice as wide as the one before: software drivers visit all of a framebuffer,
    // which takes longer than to draw a small picture.
    std::array<std::unique_ptr<OffscreenBuffers>, 6> fOffscreenBuffers;
    size_t fPicture = 0; // the one in use
    std::unique_ptr<QelGLTexture2D> fDepthBuffer;
    QelGLExtraBuffer fExtraBuffer;
};
