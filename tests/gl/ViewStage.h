// A scene, a camera in front of it, and a square picture that passes draw into.
#pragma once

#include <memory>

#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelGLTarget.h"
#include "gl/frame/QelGLView.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/settings/QelRenderStates.h"
#include "scene/settings/QelSettingsBlocks.h"
#include "tests/gl/Canvas.h"
#include "tests/scene/HostDisplayList.h"

class ViewStage {
public:
    // The scene fills the box from -1 to 1.
    explicit ViewStage(int size = 256) : fSize(size), fCanvas(size) {
        QelInitRenderState(&State());
        QelInitRenderSettings(&State().currentRenderSettings);
        fScene->globalBoundingBox = State().initialBoundingBox = {-1, 1, 0, -1, 1, 0, -1, 1, 0};
        State().objectPlacement.scales = {1, 1, 1};
        State().pixelAspectRatio = 1;
        State().renderQuality = kRenderQualityHigh;
        State().fieldOfView = 30;
        fBuffer.sceneSize = {size, size};
        fBuffer.tileRect = fBuffer.allTileRect = {0, 0, size, size};
        LookFrom({0, 0, 6});
    }

    QelRenderState& State() { return *fState; }
    QelScene& Scene() { return *fScene; }
    HostDisplayList& List() { return fList; }
    int Size() const { return fSize; }

    // Towards the origin.
    void LookFrom(const QelVector3& eye, const QelVector3& up = {0, 1, 0}) {
        State().currentCameraPosition.position = ToPosition(CameraToWorld(eye, {0, 0, 0}, up));
        Refresh();
    }

    void Refresh() {
        fCamera.SetViewParameters(fBuffer);
        fCamera.SetFromRenderState(QelCameraSetup(*fScene, *fState));
    }

    QelSceneInput Input() {
        return {.scene = fScene.get(), .displayList = fList.Get(), .state = fState.get()};
    }
    QelGLView View() const {
        QelGLView view;
        view.camera = &fCamera;
        return view;
    }
    QelGLTarget Target() const {
        QelGLTarget target;
        target.width = target.height = fSize;
        return target;
    }

    void Clear(float r = 0, float g = 0, float b = 0, float a = 0) {
        glClearColor(r, g, b, a);
        fCanvas.Clear();
    }

    // The picture as the host gets it: from the top left corner, 0 to 1.
    float4 At(float x, float y) const { return fCanvas.At(x, y); }

    float4 At(const QelVector3& point) const {
        const float4 pixel = fCamera.ProjectPoint(point);
        return At(pixel.x / float(fSize), pixel.y / float(fSize));
    }

    void Save(const std::string& path) const {
        std::vector<uint8_t> pixels(size_t(fSize) * fSize * 4);
        glReadPixels(0, 0, fSize, fSize, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        WritePng(path, fSize, fSize, 4, pixels.data(), size_t(fSize) * 4);
    }

private:
    const int fSize;
    Canvas fCanvas;
    const std::unique_ptr<QelScene> fScene = std::make_unique<QelScene>();
    const std::unique_ptr<QelRenderState> fState = std::make_unique<QelRenderState>();
    HostDisplayList fList;
    QelDrawBuffer fBuffer = {};
    QelGLCamera fCamera;
};
