#include "overlay/QelGLOverlayRenderer.h"

#include <set>

#include "gl/context/QelGLExtraBuffer.h"
#include "host/OverlayImages.h"
#include "host/WidgetModels.h"
#include "overlay/QelItemBuffer.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "records/controls/QelDrevaneControlState.h"
#include "records/controls/QelPathOverlay.h"
#include "tests/overlay/ControlStage.h"

namespace {

// A block, a spot light, a point light and two lights from afar.
class OverlayRenderer : public ControlStage {
protected:
    OverlayRenderer() {
        mesh->untransformedBBox = scene->globalBoundingBox;
        nodes[0].nodetype = QelDLGroupNode;
        nodes[0].firstChild = &nodes[1];
        nodes[1].nodetype = QelDLGeometryNode;
        nodes[1].mesh = mesh.get();
        nodes[1].matrix = QelSSEMatrix::Identity();
        for (int i = 0; i < 4; ++i) {
            QelDLNode& node = nodes[2 + i];
            std::snprintf(lights[i].id, sizeof lights[i].id, "light %d", i);
            node.nodetype = QelDLLightNode;
            node.light = &lights[i];
            node.matrix = lights[i].transform;
            nodes[1 + i].nextSibling = &node;
        }
        displayList.rootNode = &nodes[0];
        state->documentScale.scale = 0.5;
        state->documentScale.unit = 2;
        overlay.drawGroundPlane = overlay.drawLights = overlay.drawSelection = 1;
        overlay.hoveredLightIndex = -1;
        overlay.axisWidgetScale = 1;
        BuildAxisModel(&axisModel);
        overlay.currentWidgetRenderSettings.axisWidgetScene = axisModel.Scene();
        overlay.currentWidgetRenderSettings.axisWidgetGeometry = axisModel.DisplayList();
        overlay.currentWidgetRenderSettings.overlayLineColor = {0.5f, 0.5f, 0.5f};
    }

    void Select(int light) {
        overlay.selectedLightIDs = &selectedLight;
        overlay.selectedLightCount = 1;
        selectedLight = lights[light].id;
    }

    QelOverlayInput Input() const {
        QelOverlayInput input = {camera, *scene, displayList, *state, overlay};
        input.drawSceneDepth = [] {}; // the block is there
        return input;
    }

    // The keys of the whole picture, the top row first.
    std::vector<uint32_t> ReadKeys() {
        std::vector<uint32_t> keys(size_t(kWidth) * kHeight, 0xFFFFFFFF);
        QelDrawBuffer& buffer = state->itemBuffer;
        buffer.pixels = reinterpret_cast<uint8_t*>(keys.data());
        buffer.allTileRect = {0, 0, kHeight, kWidth};
        const auto loan = extra.Borrow(depth);
        drawn = loan && QelDrawItemBuffer(*loan, buffer, 0,
                                          [this] { renderer.RenderControlFaceIDs(Input()); });
        for (uint32_t& key : keys)
            key &= 0xFFFFFF;
        return keys;
    }

    std::array<QelLight, 4> lights = {MakeStageLight(kQelLightSpot, {-110, 150, 110}, {0, 0, 0}),
                                      MakeStageLight(kQelLightPoint, {130, 95, 60}, {0, 0, 0}),
                                      MakeStageLight(kQelLightInfinite, {1, 1, 0.4f}, {0, 0, 0}),
                                      MakeStageLight(kQelLightInfinite, {-1, -0.2f, 0}, {0, 0, 0})};
    const std::unique_ptr<QelMesh> mesh = std::make_unique<QelMesh>();
    std::array<QelDLNode, 6> nodes = {};
    QelDisplayList displayList = {};
    WidgetModel axisModel;
    const char* selectedLight = nullptr;
    QelDLNode* selectedNode = &nodes[1];

    QelGLTexture2D depth{0x81A6 /* GL_DEPTH_COMPONENT24 */, kWidth, kHeight};
    QelGLExtraBuffer extra;
    bool drawn = false;
    QelGLOverlayRenderer renderer{&ServeEditorResource};
};

TEST_F(OverlayRenderer, ShowsWhatAPersonCanGrab) {
    Select(0);
    overlay.selectedNodes = &selectedNode;
    overlay.selectedNodeCount = 1;
    LookFrom({260, 190, 520, 18, 25, 0});
    DrawPicture([this](const QelControlFrame&) { renderer.Render(Input()); });
    Save("overlay");
    overlay.selectedLightCount = overlay.selectedNodeCount = 0;
    overlay.drawDimensionLabels = 1;
    LookFrom({260, 190, 520, 18, 25, 0});
    DrawPicture([this](const QelControlFrame&) { renderer.Render(Input()); });
    Save("labels");
    overlay.selectedLightCount = overlay.selectedNodeCount = 1;
    LookFrom({260, 190, 520, 18, 25, 0});
    const std::vector<uint32_t> keys = ReadKeys();
    DrawKeys([this](const QelControlFrame&) { renderer.RenderControlFaceIDs(Input()); });
    SaveKeys("overlay_keys");
    EXPECT_TRUE(drawn);
    EXPECT_EQ(keys[0], 0u);

    // Every record that the picture shows can be found by its key.
    const QelCanvasControlArray& array = renderer.Controls();
    std::set<uint32_t> known = {0};
    for (uint64_t i = 0; i < array.count; ++i)
        known.insert(array.records[i].colorKey);
    EXPECT_GT(known.size(), 40u);
    for (const uint32_t key : keys) // those of the axis model have no record
        ASSERT_TRUE(known.contains(key) || (key >= 20000 && key < 65536)) << "key " << key;
}

TEST_F(OverlayRenderer, ShowsHowAnObjectWasExtruded) {
    const QelVector3 points[] = {
        {-80, -40, 0}, {80, -40, 0}, {80, 40, 0}, {0, 20, 0}, {-80, 40, 0}};
    const QelOutlinePath path = {
        .closed = 1, .style = 0, .pointCount = 5, .points = points, .host24 = {}};
    QelPathOverlay object = {};
    object.matrix = object.controlMatrix = QelSSEMatrix::Translation(0, 0, 81);
    object.paths = &path;
    object.pathCount = 1;
    QelPathOverlay* objects = &object;
    QelDrevaneControlState panel = {};
    panel.mode = 1;
    panel.twistAngle = -50;
    overlay.pathOverlays = &objects;
    overlay.pathOverlayCount = 1;
    overlay.hoveredPathIndex = -1;
    overlay.currentWidgetRenderSettings.pathColor = {1, 1, 1};
    overlay.drevaneControlState = &panel;
    overlay.drevaneCageMode = 1;
    overlay.selectedNodes = &selectedNode;
    overlay.selectedNodeCount = 1;
    LookFrom({260, 190, 520, 18, 25, 0});
    DrawPicture([this](const QelControlFrame&) { renderer.Render(Input()); });
    Save("extrusion");
    ReadKeys();
    EXPECT_EQ(renderer.Controls().count, 13u + 8u + 2u); // tiles, handles and two icons
}

TEST_F(OverlayRenderer, TurnsAnInfiniteLightByADragAnywhere) {
    WidgetModel model;
    BuildInfiniteLightModel(&model);
    overlay.currentWidgetRenderSettings.infiniteLightWidgetScene = model.Scene();
    overlay.currentWidgetRenderSettings.infiniteLightWidgetGeometry = model.DisplayList();
    Select(2);
    LookFrom({260, 190, 520, 18, 25, 0});
    DrawPicture([this](const QelControlFrame&) { renderer.Render(Input()); });
    Save("infinite_light");

    ReadKeys();
    const QelCanvasControlRecord& drag = renderer.Controls().records[0];
    EXPECT_EQ(drag.controlID, kQelCanvasDrag);
    EXPECT_EQ(drag.colorKey, 0u);
    EXPECT_GT(drag.interactionPlane.y - drag.interactionPlane.x, 100); // the model's rectangle
}

} // namespace
