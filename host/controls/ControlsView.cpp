#include "host/controls/ControlsView.h"

#define GL_GLEXT_PROTOTYPES
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GL/gl.h>
#include <GL/glext.h>

#include <stdexcept>

#include "host/controls/OverlayImages.h"
#include "host/images/PngFile.h"
#include "records/QelPluginSelector.h"
#include "records/QelRenderStyle.h"

namespace {

constexpr int kLentSize = 1024;

uint32_t MakeTexture(int width, int height) {
    uint32_t texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glBindTexture(GL_TEXTURE_2D, 0);
    return texture;
}

uint32_t MakeFramebuffer(uint32_t texture) {
    uint32_t framebuffer = 0;
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    return framebuffer;
}

} // namespace

EditorWindow::EditorWindow(int width, int height) : fWidth(width), fHeight(height) {
    fDisplay = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    if (!eglInitialize(fDisplay, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API))
        throw std::runtime_error("There is no OpenGL");
    fContext = eglCreateContext(fDisplay, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, nullptr);
    if (!eglMakeCurrent(fDisplay, EGL_NO_SURFACE, EGL_NO_SURFACE, fContext))
        throw std::runtime_error("There is no OpenGL context");

    fLent.colorTextureID = MakeTexture(kLentSize, kLentSize);
    fLent.framebufferID = MakeFramebuffer(fLent.colorTextureID);
    fLent.width = fLent.height = kLentSize;
    glGenRenderbuffers(1, &fLentDepth);
    glBindRenderbuffer(GL_RENDERBUFFER, fLentDepth);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, kLentSize, kLentSize);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, fLentDepth);

    fTexture = MakeTexture(width, height);
    fFramebuffer = MakeFramebuffer(fTexture); // stays bound
}

EditorWindow::~EditorWindow() {
    eglMakeCurrent(fDisplay, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(fDisplay, fContext); // with all that it holds
}

void EditorWindow::Clear() const {
    glClearColor(0.24f, 0.26f, 0.29f, 1);
    glClear(GL_COLOR_BUFFER_BIT);
}

std::vector<uint8_t> EditorWindow::ReadPicture() const {
    std::vector<uint8_t> pixels(size_t(fWidth) * fHeight * 3);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, fWidth, fHeight, GL_RGB, GL_UNSIGNED_BYTE, pixels.data());
    return pixels;
}

ControlsView::ControlsView(Editor& editor)
    : fEditor(editor),
      fRecord(editor.Record()),
      fWidth(fRecord.drawBuffer.sceneSize.width),
      fHeight(fRecord.drawBuffer.sceneSize.height),
      fWindow(fWidth, fHeight),
      fKeys(size_t(fWidth) * fHeight) {
    fRecord.drawBuffer.pixels = nullptr;
    QelRenderState& state = fRecord.renderState;
    state.useRaytracer = 0;
    state.renderQuality = kRenderQualityLow;
    state.currentRenderSettings.face_style = k3DStyleSmooth;
    state.hostGLState = 1;
    state.viewRect = {0, 0, fHeight, fWidth};
    state.screenBufferWidth = fWidth;
    state.screenBufferHeight = fHeight;
    state.resolution = 72;
    if (!state.appData) state.appData = this;
    state.shaderProviderFunction = ServeEditorResource;
    state.itemBuffer.pixels = reinterpret_cast<uint8_t*>(fKeys.data());
    state.itemBuffer.allTileRect = state.viewRect;

    BuildAxisModel(&fAxisModel);
    BuildInfiniteLightModel(&fSunModel);
    BuildImageBasedLightModel(&fSkyModel);
    QelOverlayState& overlay = fRecord.overlayState;
    overlay.deviceScale = overlay.axisWidgetScale = 1;
    overlay.hoveredLightIndex = overlay.hoveredPathIndex = -1;
    overlay.reusableSkerrowOffscreenBuffer = fWindow.LentBuffer();
    QelWidgetRenderSettings& widgets = overlay.currentWidgetRenderSettings;
    widgets.overlayLineColor = {0.5f, 0.5f, 0.5f};
    widgets.axisWidgetScene = fAxisModel.Scene();
    widgets.axisWidgetGeometry = fAxisModel.DisplayList();
    widgets.infiniteLightWidgetScene = fSunModel.Scene();
    widgets.infiniteLightWidgetGeometry = fSunModel.DisplayList();
    widgets.imageBasedLightWidgetScene = fSkyModel.Scene();
    widgets.imageBasedLightWidgetGeometry = fSkyModel.DisplayList();
    Ask(kSelectorStampVersion);
    Ask(kSelectorPrepareRenderer);
}

ControlsView::~ControlsView() {
    if (fRecord.enginePtr) fEditor.Send(kSelectorDestroyEngine);
}

void ControlsView::Ask(int selector) { fEditor.Ask(selector); }

void ControlsView::Draw() {
    fWindow.Clear();
    Ask(kSelectorRender);
    fRecord.overlayState.overlayPass = 1;
    Ask(kSelectorRender);
    fRecord.overlayState.overlayPass = 0;
}

void ControlsView::FindControls() {
    QelRenderSettings& settings = fRecord.renderState.currentRenderSettings;
    const uint64_t style = settings.face_style;
    settings.face_style = k3DStyleFaceIDs;
    fRecord.overlayState.overlayPass = 1;
    Ask(kSelectorRender);
    fRecord.overlayState.overlayPass = 0;
    settings.face_style = style;
}

uint32_t ControlsView::KeyAt(int x, int y) const {
    return fKeys[size_t(y) * fWidth + x] & 0xFFFFFF;
}

const QelCanvasControlRecord* ControlsView::ControlAt(int x, int y) const {
    const QelCanvasControlArray* controls = fRecord.renderState.canvasControls;
    const uint32_t key = KeyAt(x, y);
    for (uint64_t i = 0; controls && key && i < controls->count; ++i)
        if (controls->records[i].colorKey == key) return &controls->records[i];
    return nullptr;
}

void ControlsView::SavePicture(const std::string& path) const {
    WritePng(path, fWidth, fHeight, 3, fWindow.ReadPicture().data(), size_t(fWidth) * 3);
}

void ControlsView::SaveKeys(const std::string& path) const {
    std::vector<uint8_t> pixels;
    for (const uint32_t pixel : fKeys) {
        const uint32_t key = pixel & 0xFFFFFF, mixed = key * 2654435761u;
        for (int shift = 8; shift < 32; shift += 8)
            pixels.push_back(key ? uint8_t(80 + (mixed >> shift & 255) * 2 / 3) : 0);
    }
    WritePng(path, fWidth, fHeight, 3, pixels.data(), size_t(fWidth) * 3);
}
