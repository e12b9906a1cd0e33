// A small host with a record and an engine: a red ball that a sun lights.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "base/QelMemory.h"
#include "engine/QelEngine.h"
#include "host/editor/ShaderFiles.h"
#include "math/matrix/QelMatrix.h"
#include "records/RenderRecord.h"
#include "scene/contents/QelSceneBounds.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/settings/QelSettingsBlocks.h"
#include "tests/raytrace/HostStage.h"

class EngineStage : public HostStage {
public:
    explicit EngineStage(int width = 96, int height = 64) : HostStage(width, height) {
        AddMaterial({0.8f, 0.2f, 0.15f});
        AddBall({0, 0, 0}, 1, 0);
        AddLight(kQelLightInfinite, {2, 4, 5}, {0, 0, 0});
        HostStage::LookFrom({0, 0, 6}, {0, 0, 0}, 30);
        record->data = &scene;
        record->displayList = &displayList;
        record->drawBuffer = target;
        RenderState() = *state;
        RenderState().objectPlacement.scales = {1, 1, 1};
        Measure();
        RenderState().useRaytracer = 1;
        RenderState().currentCameraPosition.position = ToPosition(cameraToWorld);
    }

    // The engine's report of the tiles stays with the record.
    ~EngineStage() { QelMemoryFree(RenderState().zuzTileStats.tilesActivePtr); }

    QelRenderState& RenderState() { return record->renderState; }
    QelRenderSettings& Settings() { return RenderState().currentRenderSettings; }

    // The field of view stays.
    void LookFrom(const QelVector3& eye, const QelVector3& at) {
        HostStage::LookFrom(eye, at, RenderState().fieldOfView);
        RenderState().currentCameraPosition.position = ToPosition(cameraToWorld);
    }

    // For tests to which the ball is in the way.
    void RemoveMeshes() {
        for (QelDLNode* node : QelDLWalk(displayList.rootNode))
            if (QelDLMeshOf(*node)) RemoveMesh(node);
    }

    // After its meshes have changed.
    void Measure() {
        QelSceneComputeBoundingBox(scene);
        RenderState().initialBoundingBox = scene->globalBoundingBox;
    }

    // Has OpenGL draw the picture, as well as it can.
    void DrawWithGL() {
        RenderState().useRaytracer = 0;
        RenderState().renderQuality = kRenderQualityHigh;
        RenderState().shaderProviderFunction = ServeShaderFile;
        RenderState().shadowQuality = 3;
        RenderState().pixelAspectRatio = 1;
        Settings().face_style = k3DStyleSmooth;
        QelInitRenderSettingsNoFaces(&RenderState().contextRenderSettings);
        PlaceLights();
    }

    // As selector 101 does it.
    QelErrorCode Render() {
        if (!engine) {
            QelErrorCode error;
            engine = std::make_unique<QelEngine>();
            engine->SetRenderRecord(record.get());
            EXPECT_TRUE(engine->Init(&error));
        }
        QelErrorCode error;
        engine->SetRenderRecord(record.get());
        engine->Render(&error);
        target = record->drawBuffer; // so that At() sees the channels where they are now
        return error;
    }

    bool ShowsBall() const {
        const Pixel middle = At(target.sceneSize.width / 2, target.sceneSize.height / 2);
        return middle.red > 2 * middle.green && middle.alpha == 255 && At(1, 1).alpha == 0;
    }
    bool IsEmpty() const {
        return std::all_of(pixels.begin(), pixels.end(), [](uint8_t byte) { return byte == 0; });
    }

    const std::unique_ptr<RenderRecord> record = std::make_unique<RenderRecord>();
    std::unique_ptr<QelEngine> engine;
};

// What a host does before it answers a call of the engine's.
inline std::function<void()> gInHostCall;

template <auto kFunction>
void DoInHostCall(QelRenderState* state, std::function<void()> job) {
    static auto answer = state->*kFunction;
    answer = state->*kFunction;
    gInHostCall = std::move(job);
    state->*kFunction = [](auto... values) {
        gInHostCall();
        return answer(values...);
    };
}
