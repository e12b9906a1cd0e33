// What the editor has, and the engine behind it.
#pragma once

#include <cmath>
#include <memory>
#include <stdexcept>

#include "editing/operations/QelGroundPlaneMesh.h"
#include "engine/QelEngine.h"
#include "host/editor/ShaderFiles.h"
#include "math/matrix/QelMatrix.h"
#include "records/RenderRecord.h"
#include "scene/contents/QelSceneBounds.h"
#include "scene/lists/QelRecordList.h"
#include "scene/settings/QelSettingsBlocks.h"
#include "tests/raytrace/HostStage.h"

class Desk : public HostStage {
public:
    Desk(int width, int height) : HostStage(width, height) {}

    void AddMaterials(int count) {
        for (int i = 0; i < count; ++i)
            AddMaterial({0.5f + 0.4f * std::sin(float(i)), 0.6f, 0.5f + 0.4f * std::cos(float(i))});
    }

    void AddBalls(int count, int across, int materials) {
        const int side = int(std::ceil(std::sqrt(float(count))));
        const float room = 2.0f / float(side);
        for (int i = 0; i < count; ++i) {
            const QelVector3 centre = {(float(i % side) + 0.5f) * room - 1,
                                       (float(i / side) + 0.5f) * room - 1,
                                       0.3f * std::sin(float(i))};
            AddSurface(
                [=](float u, float v) {
                    const float around = (2 * u + 1) * float(M_PI), up = (v - 0.5f) * float(M_PI);
                    const float radius = 0.45f * room;
                    return QelVector3{centre.x + radius * std::cos(up) * std::sin(around),
                                      centre.y + radius * std::sin(up),
                                      centre.z + radius * std::cos(up) * std::cos(around)};
                },
                across, across / 2, i % materials);
        }
    }

    void AddLights(int count) {
        for (int i = 0; i < count; ++i) {
            const float turn = 0.7f * float(i);
            QelLight& light =
                AddLight(kQelLightInfinite, {4 * std::cos(turn), 3, 4 + 2 * std::sin(turn)}, {});
            light.intensity = 1 / float(count);
            light.isOn = 0; // throws no shadow
        }
    }

    void AddGround() {
        QelSceneComputeBoundingBox(scene);
        AddMaterial({0, 0, 0}).isGroundPlaneMaterial = 1;
        const int material = int(displayList.materials.end() - displayList.materials.begin()) - 1;
        QelMesh* plane =
            QelCreateGroundPlaneMesh(scene->globalBoundingBox, scene->upAxis, 16, material, true);
        QelAppendRecord(&scene->meshList, plane);
        AddNode(QelDLGeometryNode).mesh = plane;
    }

    // To be called when all is there.
    void Open() {
        QelSceneComputeBoundingBox(scene);
        record->data = &scene;
        record->displayList = &displayList;
        record->drawBuffer = target;
        QelRenderState& shown = record->renderState;
        shown = *state;
        shown.objectPlacement.scales = {1, 1, 1};
        shown.initialBoundingBox = scene->globalBoundingBox;
        shown.renderQuality = kRenderQualityHigh;
        shown.shaderProviderFunction = ServeShaderFile;
        shown.shadowQuality = 3;
        shown.usableGPUMemoryForTextures_Kilobytes = 4 << 20;
        if (shown.currentRenderSettings.face_style == k3DStyleRayTraced)
            shown.currentRenderSettings.face_style = k3DStyleSmooth;
        QelInitRenderSettingsNoFaces(&shown.contextRenderSettings);
        for (QelDLNode* node = displayList.rootNode->firstChild; node; node = node->nextSibling)
            if (node->nodetype == QelDLLightNode) node->matrix = node->light->transform;
        Turn(0);
        QelErrorCode error;
        engine.SetRenderRecord(record.get());
        engine.Init(&error);
        Draw();
    }

    void Turn(float angle) {
        cameraToWorld = CameraToWorld({6 * std::sin(angle), 1, 6 * std::cos(angle)}, {}, {0, 1, 0});
        record->renderState.fieldOfView = 30;
        record->renderState.currentCameraPosition.position = ToPosition(cameraToWorld);
    }

    void Draw() {
        QelErrorCode error;
        engine.SetRenderRecord(record.get());
        engine.Render(&error);
        if (error) throw std::runtime_error("The engine draws nothing");
    }

    const std::unique_ptr<RenderRecord> record = std::make_unique<RenderRecord>();
    QelEngine engine;
};
