#include "tests/overlay/ControlStage.h"

#include <GL/glew.h>

#include <cstdlib>
#include <string>
#include <vector>

#include "host/controls/OverlayImages.h"
#include "host/images/PngFile.h"
#include "math/matrix/QelMatrix.h"
#include "overlay/controls/QelMakeProjectionState.h"

namespace {

constexpr QelBoundingBox9 kBox = {-100, 100, 0, -60, 60, 0, -80, 80, 0};

} // namespace

ControlStage::ControlStage()
    : fImages(std::make_unique<QelPNGResourceManager>(&ServeEditorResource)) {
    QelGLLoadFunctions();
    scene->globalBoundingBox = kBox;
    scene->upAxis = 0;
    state->initialBoundingBox = kBox;
    state->objectPlacement.scales = {1, 1, 1};
    state->fieldOfView = 40;
    state->orthographicScale = 400;
    state->pixelAspectRatio = 1;
    state->viewRect = {0, 0, kHeight, kWidth};
    overlay.deviceScale = 1;

    glGenFramebuffers(1, &fFramebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, fFramebuffer);
    glGenRenderbuffers(3, fBuffers);
    const GLenum formats[] = {GL_RGBA8, GL_DEPTH_COMPONENT24};
    const GLenum places[] = {GL_COLOR_ATTACHMENT0, GL_DEPTH_ATTACHMENT};
    for (int i = 0; i < 2; ++i) {
        glBindRenderbuffer(GL_RENDERBUFFER, fBuffers[i]);
        glRenderbufferStorage(GL_RENDERBUFFER, formats[i], kWidth, kHeight);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, places[i], GL_RENDERBUFFER, fBuffers[i]);
    }
    LendBuffer();
    glBindFramebuffer(GL_FRAMEBUFFER, fFramebuffer);
    glViewport(0, 0, kWidth, kHeight);
    LookFrom({180, 160, 420, 20, 23, 0});
}

// As the host lends it: a colour texture and a depth buffer.
void ControlStage::LendBuffer() {
    constexpr int kSize = 1024;
    fLent.width = fLent.height = kSize;
    glGenTextures(1, &fLent.colorTextureID);
    glBindTexture(GL_TEXTURE_2D, fLent.colorTextureID);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, kSize, kSize, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glBindTexture(GL_TEXTURE_2D, 0);
    glBindRenderbuffer(GL_RENDERBUFFER, fBuffers[2]);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, kSize, kSize);
    glGenFramebuffers(1, &fLent.framebufferID);
    glBindFramebuffer(GL_FRAMEBUFFER, fLent.framebufferID);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                           fLent.colorTextureID, 0);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, fBuffers[2]);
    overlay.reusableSkerrowOffscreenBuffer = &fLent;
}

ControlStage::~ControlStage() {
    fImages.reset();
    glDeleteFramebuffers(1, &fFramebuffer);
    glDeleteRenderbuffers(3, fBuffers);
    glDeleteFramebuffers(1, &fLent.framebufferID);
    glDeleteTextures(1, &fLent.colorTextureID);
}

void ControlStage::LookFrom(const QelPositionRecord& position) {
    state->currentCameraPosition.position = position;
    QelDrawBuffer buffer = {};
    buffer.sceneSize = {kHeight, kWidth};
    buffer.tileRect = buffer.allTileRect = {0, 0, kHeight, kWidth};
    camera.SetViewParameters(buffer);
    QelCameraSetup setup(*scene, *state);
    setup.groundInView = true;
    camera.SetFromRenderState(setup);
    view = QelMakeProjectionState(camera, *state, overlay, state->viewRect);
}

void ControlStage::Clear() const {
    glDepthMask(GL_TRUE);
    glDepthRange(0, 1);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    camera.LoadProjection();
}

void ControlStage::DrawBlock() const {
    const QelBoundingBox9& box = scene->globalBoundingBox;
    const float x[] = {box.xMin, box.xMax}, y[] = {box.yMin, box.yMax}, z[] = {box.zMin, box.zMax};
    const auto side = [&](float grey, const int(&corners)[4]) {
        glColor3f(grey, grey, grey);
        for (const int corner : corners)
            glVertex3f(x[corner & 1], y[corner >> 1 & 1], z[corner >> 2]);
    };
    glBegin(GL_QUADS);
    side(0.45f, {0, 1, 3, 2});
    side(0.6f, {4, 5, 7, 6});
    side(0.3f, {0, 1, 5, 4});
    side(0.8f, {2, 3, 7, 6});
    side(0.5f, {0, 2, 6, 4});
    side(0.5f, {1, 3, 7, 5});
    glEnd();
}

void ControlStage::DrawPicture(const Draw& control) {
    glClearColor(0.25f, 0.27f, 0.3f, 1);
    Clear();
    DrawBlock();
    glDepthRange(0, 0.999997); // controls win over the surfaces that they touch
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    control(QelControlFrame(view, *fImages));
}

void ControlStage::DrawKeys(const Draw& control) {
    glClearColor(0, 0, 0, 0);
    Clear();
    glDisable(GL_BLEND);
    controls.Begin(view);
    control(QelControlFrame(view, *fImages, &controls));
}

std::array<int, 2> ControlStage::PixelOf(const float4& point) const {
    const float4 place = QelScreen(view).Project(point).value_or(float4(-9, -9, 0, 1));
    return {int((place.x + 1) / 2 * kWidth), int((place.y + 1) / 2 * kHeight)};
}

std::array<uint8_t, 3> ControlStage::ColorAt(int x, int y) const {
    uint8_t rgba[4] = {};
    glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, rgba); // the first row is the top
    return {rgba[0], rgba[1], rgba[2]};
}

uint32_t ControlStage::KeyAt(int x, int y) const {
    const auto [r, g, b] = ColorAt(x, y);
    return uint32_t(r) << 16 | uint32_t(g) << 8 | b;
}

bool ControlStage::HasKeyNear(const float4& point, uint32_t key) const {
    const auto [x, y] = PixelOf(point);
    for (int i = 0; i < 25; ++i)
        if (KeyAt(x + i % 5 - 2, y + i / 5 - 2) == key) return true;
    return false;
}

const QelCanvasControlRecord* ControlStage::ControlAt(int x, int y) const {
    const uint32_t key = KeyAt(x, y);
    const QelCanvasControlArray& array = controls.Array();
    for (uint64_t i = 0; key && i < array.count; ++i)
        if (array.records[i].colorKey == key) return &array.records[i];
    return nullptr;
}

std::vector<uint8_t> ControlStage::ReadPicture() const {
    std::vector<uint8_t> pixels(size_t(kWidth) * kHeight * 3);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, kWidth, kHeight, GL_RGB, GL_UNSIGNED_BYTE, pixels.data());
    return pixels;
}

void ControlStage::Write(const char* name, const std::vector<uint8_t>& pixels) {
    if (const char* folder = std::getenv("QUILLMERE_PICTURES"))
        WritePng(std::string(folder) + "/" + name + ".png", kWidth, kHeight, 3, pixels.data(),
                 kWidth * 3);
}

void ControlStage::Save(const char* name) const { Write(name, ReadPicture()); }

void ControlStage::SaveKeys(const char* name) const {
    std::vector<uint8_t> pixels = ReadPicture();
    for (size_t i = 0; i < pixels.size(); i += 3) {
        const uint32_t key = pixels[i] * 65536u + pixels[i + 1] * 256u + pixels[i + 2];
        const uint32_t hash = key * 2654435761u;
        for (int channel = 0; channel < 3; ++channel)
            pixels[i + channel] = key ? uint8_t(80 + (hash >> (8 + 8 * channel) & 255) * 2 / 3) : 0;
    }
    Write(name, pixels);
}

QelLight MakeStageLight(QelLightType type, const QelVector3& position, const QelVector3& target) {
    QelLight light = {};
    light.type = type;
    light.name[0] = 'L';
    light.transform = CameraToWorld(position, target, {0, 1, 0});
    light.position = position;
    light.target = target;
    light.color = {1, 0.9f, 0.7f};
    light.hotspot = 30;
    light.falloff = 45;
    light.intensity = 1;
    light.specularOn = 1;
    light.attenuationInner = 60;
    light.attenuationOuter = 120;
    return light;
}
