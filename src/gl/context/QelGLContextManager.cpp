#include "gl/context/QelGLContextManager.h"

#include <GL/glew.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "base/QelPaths.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "records/RenderRecord.h"
#include "records/engine/QelMarkerFiles.h"

namespace {

constexpr uint32_t kGPUMemory = 128u << 20; // bytes; OpenGL has no query for it
constexpr int kNoScreenBuffer = -2000;      // in place of its width
constexpr int kWidestScreen = 16384;        // pixels; most cards have no larger textures
constexpr int kLargestShrinkFactor = 2048;  // a texture of one pixel

enum HostGLState { kHostHasNoOpenGL = -1, kHostSharesContext = 1 };

constexpr char kInsufficient[] = "Insufficient card capabilities";

// Without them, the host's context counts as one that shares its objects.
bool HasMarks() { return GLEW_VERSION_3_2 || GLEW_ARB_sync; }

// A driver without a graphics card collects the triangles of a picture in thousands of blocks, and
// frees them when they are drawn. The C library gave them back to the system then, which made each
// picture several times slower. It keeps twice as much as the largest block that was ever freed.
void KeepFreedMemory() {
    constexpr size_t kLarge = 31 << 20; // bytes; from 32 megabytes on it doesn't count
    void* volatile block = std::malloc(kLarge);
    std::free(block);
}

} // namespace

QelGLContextManager::OffscreenBuffers::OffscreenBuffers(int side)
    : color(GL_RGBA8, side, side), depth(GL_DEPTH_COMPONENT24, side, side) {
    const QelGLFramebufferGuard bound;
    framebuffer.bind();
    framebuffer.attachRenderbuffer(color);
    framebuffer.attachRenderbuffer(depth);
    QelLogPrint("+++ FBO Created!\n");
}

// ---- Life

QelGLContextManager::~QelGLContextManager() { ReleaseContext(); }

void QelGLContextManager::UpdateFromRenderRecord(const RenderRecord& record) {
    const QelRenderState& state = record.renderState;
    fOffScreen = record.drawBuffer.pixels != nullptr;
    fScreenBufferWidth = state.screenBufferWidth;
    fScreenBufferHeight = state.screenBufferHeight;
    if (!fOffScreen && fScreenBufferWidth != kNoScreenBuffer) {
        // While a window grows, the size may be that of before.
        fScreenBufferWidth = std::max(fScreenBufferWidth, state.viewRect.right);
        fScreenBufferHeight = std::max(fScreenBufferHeight, state.viewRect.bottom);
    }
    fScreenBufferWidth = std::min(fScreenBufferWidth, kWidestScreen);
    fScreenBufferHeight = std::min(fScreenBufferHeight, kWidestScreen);
    fHostDepthBufferID = record.overlayState.depthBufferID;
    fHostGLState = state.hostGLState;
}

bool QelGLContextManager::CheckContext(const std::function<bool()>& startShaders) {
    QelLogPrint("> Checking GL Context... \n");
    if (!fFirstCheck) return false;
    if (QelMagicFileExists(kMarkerNoGL))
        throw ExceptionOGL("OpenGL was forced off through the magic file");
    if (fHostGLState == kHostHasNoOpenGL)
        throw ExceptionOGL(
            "External OpenGL was unable to initialize, so the engine will not use GL either!");

    try {
        InitContext();
        if (!fSupports.fMinimalGLMode && !(fSupports.fUseFBO && fSupports.fOpenGL14))
            throw ExceptionOGL(kInsufficient);
        QelLogPrint("--- Initializing Programmable Shading API...\n");
        const bool hasPrograms = fSupports.fProgrammableShading && fSupports.fGLSL;
        if (!hasPrograms || fSupports.fMinimalGLMode || !startShaders()) {
            QelLogPrint("--- Programmable shaders are NOT USABLE on this hardware!\n");
            fSupports.fMinimalGLMode = true;
            throw ExceptionOGL(kInsufficient);
        }
    } catch (...) {
        ReleaseContext();
        throw;
    }
    QelLogPrint("--- Programmable Shading API initialization successful.\n");
    fFirstCheck = false;
    RestoreContext();
    const bool hasFailedToShare = fHostGLState == kHostSharesContext && !SharesWithCurrent();
    fStranger = hasFailedToShare ? QelGLGetCurrentBinding().context : nullptr;
    return true;
}

void QelGLContextManager::InitContext() {
    QelGLInitFailed = false; // the result of an earlier attempt doesn't count
    fHostBinding = QelGLGetCurrentBinding();
    const bool shares = fHostGLState == kHostSharesContext && fHostBinding;
    QelLogPrint(shares
                    ? "--------------------------------\nRendering OffScreen, sharing Quillmere GL "
                      "context\n"
                    : "--------------------------------\nCreating WGL offscreen context, will use "
                      "FBO, if possible\n");
    fContext = std::make_unique<QelGLOffscreenContext>(
        QelGLWindow::MakeBeside(shares ? fHostBinding : QelGLBinding{}));
    fVisit.emplace(fContext->Window(), &fHostBinding);
    fSupports = {};
    KeepFreedMemory();
    if (!QelGLLoadFunctions() || !glBindFramebuffer) return;
    if (HasMarks()) fMark = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    fSupports = QelGLProbeCapabilities(kGPUMemory);
}

void QelGLContextManager::DisableOpenGL() {
    QelGLInitFailed = true;
    fSupports.fDisableOpenGL = true;
    fSupports.fUseFBO = false;
    fSupports.fProgrammableShading = false;
}

void QelGLContextManager::ReleaseContext() {
    GiveUp([this] {
        fExtraBuffer.Release();
        fDepthBuffer.reset();
        for (std::unique_ptr<OffscreenBuffers>& buffers : fOffscreenBuffers)
            buffers.reset();
        if (fMark) glDeleteSync(static_cast<GLsync>(std::exchange(fMark, nullptr)));
    });
    RestoreContext();
    if (fContext) {
        fContext.reset();
        QelLogPrint("GL Context deleted!\n");
    }
    fFirstCheck = true;
}

void QelGLContextManager::GiveUp(const std::function<void()>& step) {
    if (IsActive() || !fContext) return step();
    Enter(false);
    step();
    RestoreContext();
}

// ---- A render

bool QelGLContextManager::IsForScreen() const {
    return !fOffScreen && fHostGLState == kHostSharesContext && QelGLGetCurrentBinding();
}

bool QelGLContextManager::SharesWithCurrent() const {
    return !fMark || glIsSync(static_cast<GLsync>(fMark));
}

bool QelGLContextManager::NeedsNewContext() const {
    if (IsActive() || fFirstCheck) return false;
    if (!fContext->Exists()) return true;
    if (!IsForScreen()) return false;
    const QelGLBinding host = QelGLGetCurrentBinding();
    if (host.context == fStranger) return false;
    if (host.display != fContext->Binding().display) return true;
    return QelGLHostScreen::IsFramebuffer() && !SharesWithCurrent(); // a window needs no objects
}

bool QelGLContextManager::Activate(bool attachBuffers) {
    if (fSupports.fDisableOpenGL || fFirstCheck) return false;
    QelLogPrint("> Activating current OpenGL context...\n");
    if (!IsActive()) Enter(IsForScreen());
    if (!IsActive()) { // what follows would be drawn into the host's context
        RestoreContext();
        return false;
    }
    PrepareDepthBuffer();
    if (attachBuffers) fOffScreen ? BindPicture() : BindScreen();
    QelGLAssertNoError();
    return true;
}

void QelGLContextManager::Enter(bool isForScreen) {
    fHostBinding = QelGLGetCurrentBinding();
    if (!fContext->Exists()) { // what is given up now must not be the host's
        QelGLMakeCurrent({});
        return;
    }
    const bool isFramebuffer = isForScreen && QelGLHostScreen::IsFramebuffer();
    const bool shares = isForScreen && SharesWithCurrent();
    if (isForScreen && (shares || !isFramebuffer)) fScreen.emplace(shares);
    if (isFramebuffer && !shares)
        QelLogPrint("ERROR: The host's framebuffer can't be shared with the engine's context.\n");
    const bool isAtWindow = fScreen && !isFramebuffer && fContext->makeCurrentAt(fHostBinding);
    if (!isAtWindow && !fContext->makeCurrent()) { // the driver has lost it
        fScreen.reset();
        QelGLMakeCurrent({});
        return;
    }
    fVisit.emplace(fContext->Window(), &fHostBinding);
    if (fScreen) fScreen->Enter();
    if (!isAtWindow && !isFramebuffer) fScreen.reset();
}

bool QelGLContextManager::HasScreen() const { return fScreen && QelGLIsFramebufferComplete(); }

void QelGLContextManager::RestoreContext() {
    fVisit.reset();
    // If the host has closed its display in a callback, its next context may have the same names.
    if (fContext && !fContext->Exists()) fScreen.reset();
    if (!IsActive() && !fHostBinding) return;
    if (IsActive() && glBindFramebuffer) { // without it nothing was drawn
        if (fScreen) fScreen->Finish();
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glDisable(GL_SCISSOR_TEST);
    }
    QelLogPrint("Restoring old context!\n");
    // A thread without a context stays without one: another engine would take ours for the host's.
    const bool ok = QelGLGiveBack(std::exchange(fHostBinding, {}));
    QEL_ASSERT(ok, "The host's OpenGL context no longer exists");
    if (fScreen && ok) fScreen->Return();
    fScreen.reset();
}

void QelGLContextManager::BindOffscreenBuffers(int width, int height) {
    fPicture = 0;
    while (fPicture + 1 < fOffscreenBuffers.size() && SideOf(fPicture) < std::max(width, height))
        ++fPicture;
    BindPicture();
}

void QelGLContextManager::BindPicture() {
    std::unique_ptr<OffscreenBuffers>& buffers = fOffscreenBuffers[fPicture];
    if (!buffers) {
        if (!fSupports.fFramebufferObjects)
            throw ExceptionOGL("No support for offscreen rendering");
        buffers = std::make_unique<OffscreenBuffers>(SideOf(fPicture));
    }
    buffers->framebuffer.bind();
}

void QelGLContextManager::BindScreen() {
    if (!fScreen) return;
    QelGLHostScreen::Depth depth = {{}, fScreenBufferWidth, fScreenBufferHeight};
    if (fScreenBufferWidth != kNoScreenBuffer)
        depth.textures = {fScreen->SharesObjects() ? fHostDepthBufferID : 0,
                          fDepthBuffer ? fDepthBuffer->objectID() : 0};
    const bool ok = fScreen->Bind(depth);
    QEL_ASSERT(ok, "The host's framebuffer doesn't accept a depth buffer");
}

int QelGLContextManager::SideOf(size_t picture) const {
    return kQelOffscreenBufferSize >> (fOffscreenBuffers.size() - 1 - picture);
}

// ---- The depth buffer, which also serves the extra buffer

void QelGLContextManager::PrepareDepthBuffer() {
    const int width = fScreenBufferWidth, height = fScreenBufferHeight;
    if (width == kNoScreenBuffer || width < 1 || height < 1) return;
    if (fDepthBuffer && fDepthBuffer->width() == width && fDepthBuffer->height() == height) return;
    QelLogPrint("NEW DEPTHBUFFER SIZE: %d x %d\n", width, height);
    fDepthBuffer = std::make_unique<QelGLTexture2D>(GL_DEPTH_COMPONENT24, width, height);
}

std::optional<QelGLExtraBuffer::Loan> QelGLContextManager::BorrowExtraBuffer() {
    if (!fDepthBuffer) return std::nullopt;
    return fExtraBuffer.Borrow(*fDepthBuffer);
}

void QelGLContextManager::DoubleTextureShrinkFactors() {
    for (int32_t* factor : {&fSupports.fXTextureShrinkFactor, &fSupports.fYTextureShrinkFactor})
        *factor = std::min(*factor * 2, kLargestShrinkFactor);
}
