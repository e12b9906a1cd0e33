#include "gl/context/QelGLContextManager.h"

#include <GL/glew.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "base/QelPaths.h"
#include "gl/context/QelGLHostJobs.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "records/RenderRecord.h"
#include "records/engine/QelMarkerFiles.h"

namespace {

constexpr uint32_t kGPUMemory = 128u << 20; // bytes; OpenGL has no query for it
constexpr int kNoScreenBuffer = -2000;      // in place of its width
constexpr int kLargestShrinkFactor = 2048;  // a texture of one pixel

enum HostGLState { kHostHasNoOpenGL = -1, kHostSharesContext = 1 };

constexpr char kInsufficient[] = "Insufficient card capabilities";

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
    fHostDepthBufferID = record.overlayState.depthBufferID;
    fHostGLState = state.hostGLState;
}

bool QelGLContextManager::IsHostContextUsable() const {
    if (fHostGLState != kHostSharesContext || !QelGLGetCurrentBinding()) return false;
    const auto* version = reinterpret_cast<const char*>(glGetString(GL_VERSION));
    if (!version || std::strstr(version, "OpenGL ES")) return false;
    GLint profile = 0;
    glGetIntegerv(GL_CONTEXT_PROFILE_MASK, &profile);
    glGetError(); // older contexts have none
    if (profile & GL_CONTEXT_CORE_PROFILE_BIT) return false;
    if (!glBindFramebuffer && !QelGLLoadFunctions()) return false;
    // What is drawn on the screen may well be counted.
    return !QelGLIsHostBusy() && !(fOffScreen && QelGLIsHostCounting());
}

bool QelGLContextManager::HasObjects() const {
    if (fIsActive) return true;
    if (fFirstCheck) return false;
    return !fInHostContext || (QelGLGetCurrentBinding() && fContexts.HasObjects());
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
        if (!fSupports.fProgrammableShading || fSupports.fMinimalGLMode || !startShaders()) {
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
    PrepareDepthBuffer();
    return true;
}

void QelGLContextManager::InitContext() {
    QelGLInitFailed = false; // the result of an earlier attempt doesn't count
    fInHostContext = IsHostContextUsable();
    QelLogPrint(fInHostContext
                    ? "--------------------------------\nRendering OffScreen, sharing Quillmere GL "
                      "context\n"
                    : "--------------------------------\nCreating WGL offscreen context, will use "
                      "FBO, if possible\n");
    if (!fInHostContext) {
        fHostBinding = QelGLGetCurrentBinding();
        fOffscreenContext = std::make_unique<QelGLOffscreenContext>();
        fIsOwnCurrent = true;
    }
    fSupports = {};
    if (!QelGLLoadFunctions() || !glBindFramebuffer) return;
    Enter();
    fSupports = QelGLProbeCapabilities(kGPUMemory);
}

void QelGLContextManager::DisableOpenGL() {
    QelGLInitFailed = true;
    fSupports.fDisableOpenGL = true;
    fSupports.fUseFBO = false;
    fSupports.fProgrammableShading = false;
}

void QelGLContextManager::ReleaseContext() {
    const bool isHere = HasObjects();
    GiveUp([&, this] {
        TakeDepthBufferBack();
        fExtraBuffer.Release();
        fDepthBuffer.reset();
        for (std::unique_ptr<OffscreenBuffers>& buffers : fOffscreenBuffers)
            buffers.reset();
        if (isHere) fContexts.Forget();
    });
    RestoreContext();
    if (fOffscreenContext) {
        fContexts = {};
        fOffscreenContext.reset();
        QelLogPrint("GL Context deleted!\n");
    }
    fInHostContext = false;
    fFirstCheck = true;
}

void QelGLContextManager::GiveUp(const std::function<void()>& step) {
    if (fIsActive) return step();
    if (!HasObjects()) {
        const QelGLLateDeletion later(fContexts.Leftovers());
        return step();
    }
    if (!fInHostContext) MakeOwnContextCurrent();
    fContexts.Enter();
    step();
    fContexts.Leave();
    if (!fInHostContext) LeaveOwnContext();
}

// ---- A render

bool QelGLContextManager::Activate(bool attachBuffers) {
    if (fSupports.fDisableOpenGL || fFirstCheck) return false;
    QelLogPrint("> Activating current OpenGL context...\n");
    if (!fIsActive) {
        const bool detected = !fInHostContext || QelGLGetCurrentBinding();
        if (!QEL_ASSERT(detected, "The host has no current OpenGL context")) return false;
        if (!fInHostContext) MakeOwnContextCurrent();
        Enter();
    }
    PrepareDepthBuffer();
    if (!attachBuffers) return true;
    if (fOffScreen) {
        BindPicture();
    } else if (fHostState && fHostState->Framebuffer() != 0) {
        const bool ok = LendDepthBuffer();
        QEL_ASSERT(ok, "The host's framebuffer doesn't accept a depth buffer");
    }
    QelGLAssertNoError();
    return true;
}

void QelGLContextManager::Enter() {
    if (fInHostContext) fHostState.emplace();
    fContexts.Enter();
    fIsActive = true;
}

bool QelGLContextManager::HasScreen() const {
    return fHostState && !fOffScreen && QelGLIsFramebufferComplete();
}

void QelGLContextManager::MakeOwnContextCurrent() {
    fHostBinding = QelGLGetCurrentBinding();
    fOffscreenContext->makeCurrent();
    fIsOwnCurrent = true;
}

void QelGLContextManager::RestoreContext() {
    if (std::exchange(fIsActive, false)) {
        TakeDepthBufferBack();
        fContexts.Leave();
        fHostState.reset();
        if (!fInHostContext) glBindFramebuffer(GL_FRAMEBUFFER, 0);
    }
    if (!fInHostContext) LeaveOwnContext();
}

void QelGLContextManager::LeaveOwnContext() {
    if (!std::exchange(fIsOwnCurrent, false) || !QelGLIsCurrent(fOffscreenContext->Binding()))
        return;
    QelLogPrint("Restoring old context!\n");
    // A thread without a context stays without one: another engine would take ours for the host's.
    const bool ok = QelGLMakeCurrent(std::exchange(fHostBinding, {}));
    QEL_ASSERT(ok, "The host's OpenGL context no longer exists");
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

bool QelGLContextManager::LendDepthBuffer() {
    if (fScreenBufferWidth == kNoScreenBuffer) return true;
    GLint attached = GL_NONE;
    glGetFramebufferAttachmentParameterivEXT(GL_FRAMEBUFFER_EXT, GL_DEPTH_ATTACHMENT_EXT,
                                             GL_FRAMEBUFFER_ATTACHMENT_OBJECT_TYPE_EXT, &attached);
    if (attached != GL_NONE) return true;

    const GLuint ours = fDepthBuffer ? fDepthBuffer->objectID() : 0;
    const GLuint depth = fHostDepthBufferID ? fHostDepthBufferID : ours;
    if (depth == 0) {
        QelLogPrint("!!!!! Unable to initialize Depth buffer\n");
        return false;
    }
    QelLogPrint("Attaching depth buffer with ID = %d...\n", static_cast<int>(depth));
    glFramebufferTexture2DEXT(GL_FRAMEBUFFER_EXT, GL_DEPTH_ATTACHMENT_EXT, GL_TEXTURE_2D, depth, 0);
    fDepthBufferLent = true;
    if (glGetError() == GL_NO_ERROR && QelGLIsFramebufferComplete()) return true;
    TakeDepthBufferBack(); // the picture can do without
    return false;
}

void QelGLContextManager::TakeDepthBufferBack() {
    if (!fDepthBufferLent || !fHostState) return;
    glBindFramebufferEXT(GL_FRAMEBUFFER_EXT, fHostState->Framebuffer());
    glFramebufferTexture2DEXT(GL_FRAMEBUFFER_EXT, GL_DEPTH_ATTACHMENT_EXT, GL_TEXTURE_2D, 0, 0);
    fDepthBufferLent = false;
}

void QelGLContextManager::DoubleTextureShrinkFactors() {
    for (int32_t* factor : {&fSupports.fXTextureShrinkFactor, &fSupports.fYTextureShrinkFactor})
        *factor = std::min(*factor * 2, kLargestShrinkFactor);
}
