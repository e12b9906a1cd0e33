// A camera on a small scene, and a picture to draw controls into.
#pragma once

#include <gtest/gtest.h>

#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLOffscreenContext.h"
#include "gl/context/QelGLSupports.h"
#include "overlay/controls/QelControlFrame.h"
#include "overlay/controls/QelPNGResourceManager.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "records/controls/QelHostOffscreenBuffer.h"

class ControlStage : public testing::Test {
protected:
    ControlStage();
    ~ControlStage() override;

    // Call it after a change to `state` or `overlay`.
    void LookFrom(const QelPositionRecord& position);

    // Draws a grey block of the scene's size and the control over it.
    using Draw = std::function<void(const QelControlFrame&)>;
    void DrawPicture(const Draw& control);
    // Nothing but the control's keys.
    void DrawKeys(const Draw& control);

    // The pixel that shows the point, and any pixel; the top left one is (0, 0).
    std::array<int, 2> PixelOf(const float4& point) const;
    std::array<uint8_t, 3> ColorAt(int x, int y) const;
    uint32_t KeyAt(int x, int y) const;
    // Whether the key lies within two pixels of the point.
    bool HasKeyNear(const float4& point, uint32_t key) const;
    // The record that the host would find under the pixel; null without one.
    const QelCanvasControlRecord* ControlAt(int x, int y) const;

    // As NAME.png in the folder that QUILLMERE_PICTURES names, to look at; without one, nowhere.
    void Save(const char* name) const;
    void SaveKeys(const char* name) const; // in colours that can be told apart

    std::vector<uint8_t> ReadPicture() const;

    static constexpr int kWidth = 640, kHeight = 480;
    const std::unique_ptr<QelScene> scene = std::make_unique<QelScene>();
    const std::unique_ptr<QelRenderState> state = std::make_unique<QelRenderState>();
    QelOverlayState overlay = {};
    QelOverlayProjectionState view = {};
    QelCanvasControls controls;
    QelGLCamera camera;

private:
    void Clear() const;
    void DrawBlock() const;
    static void Write(const char* name, const std::vector<uint8_t>& pixels);

    const QelGLOffscreenContext fContext;
    void LendBuffer();

    uint32_t fFramebuffer = 0;
    uint32_t fBuffers[3] = {};
    QelHostOffscreenBuffer fLent = {};

    std::unique_ptr<QelPNGResourceManager> fImages;
};

// A light at `position` that looks at `target`.
QelLight MakeStageLight(QelLightType type, const QelVector3& position, const QelVector3& target);
