#include "overlay/QelGLOverlayRenderer.h"

#include <GL/gl.h>

#include <set>

#include "gl/context/QelGLExtraBuffer.h"
#include "gl/frame/QelMaterialBinder.h"
#include "host/controls/OverlayImages.h"
#include "host/controls/WidgetModels.h"
#include "overlay/QelItemBuffer.h"
#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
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
        input.scenery.drawDepth = [] {}; // the block is there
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

// Whatever fails in the middle of a frame: the next one looks as if nothing had happened.
TEST_F(OverlayRenderer, LeavesNothingBehindWhenAFrameFails) {
    Select(1);
    overlay.selectedNodes = &selectedNode;
    overlay.selectedNodeCount = 1;
    overlay.drawDimensionLabels = 1;
    QelMaterial material = {};
    QelMaterial* materials[] = {&material};
    displayList.materials = {materials, materials + 1, materials + 1};
    overlay.hoveredMaterial = &material;
    LookFrom({260, 190, 520, 18, 25, 0});
    const auto draw = [&](QelGLOverlayRenderer& by, const QelOverlayInput& input) {
        DrawPicture([&](const QelControlFrame&) { by.Render(input); });
        return ReadPicture();
    };
    const std::vector<uint8_t> reference = draw(renderer, Input());

    struct Failure {};
    static int imagesLeft;
    QelGLOverlayRenderer failing([](const char* name, void* buffer, uint32_t size) -> int16_t {
        if (size == sizeof(QelDrawBuffer) && --imagesLeft < 0) throw Failure();
        return ServeEditorResource(name, buffer, size);
    });
    QelOverlayInput input = Input();
    for (int frame = 0; frame < 20; ++frame) {
        imagesLeft = frame % 2;
        EXPECT_THROW(draw(failing, input), Failure);
        failing.ReleaseGLResources();
        const auto loan = extra.Borrow(depth);
        ASSERT_TRUE(loan);
        QelDrawBuffer& buffer = state->itemBuffer;
        std::vector<uint32_t> keys(size_t(kWidth) * kHeight);
        buffer.pixels = reinterpret_cast<uint8_t*>(keys.data());
        buffer.allTileRect = {0, 0, kHeight, kWidth};
        EXPECT_THROW(QelDrawItemBuffer(*loan, buffer, 0,
                                       [&] {
                                           renderer.RenderControlFaceIDs(Input());
                                           throw Failure();
                                       }),
                     Failure);
    }
    input.scenery.drawMeshes = [](QelMaterialBinder&, const QelDLNode*) { throw Failure(); };
    for (int frame = 0; frame < 20; ++frame)
        EXPECT_THROW(draw(renderer, input), Failure);
    EXPECT_EQ(draw(renderer, Input()), reference);
}

TEST_F(OverlayRenderer, TintsTheMaterialsThatAreNotSelected) {
    QelMaterial material[2] = {};
    std::snprintf(material[1].id, sizeof material[1].id, "other");
    QelMaterial* materials[] = {&material[0], &material[1]};
    displayList.materials = {materials, materials + 2, materials + 2};
    overlay.selectedMaterialPtrMulti = &materials[1];
    overlay.selectedMaterialCount = 1;
    overlay.drawGroundPlane = overlay.drawLights = 0;
    int shown = 0; // of the two, which the block is made of
    const auto middle = [&] {
        QelOverlayInput input = Input();
        input.scenery.drawMeshes = [&](QelMaterialBinder& look, const QelDLNode*) {
            glDisable(GL_DEPTH_TEST);
            if (look.Bind(shown)) glRectf(-50, -50, 50, 50);
            glEnable(GL_DEPTH_TEST);
        };
        DrawPicture([&](const QelControlFrame&) { renderer.Render(input); });
        const auto [x, y] = PixelOf(float4(0, 0, 0, 1));
        return ColorAt(x, y)[0];
    };
    const uint8_t pale = middle();
    shown = 1;
    const uint8_t plain = middle();
    EXPECT_GT(pale, plain + 20);
    material[1].noSelectionHighlight = 1;
    shown = 0;
    EXPECT_EQ(middle(), plain);
}

TEST_F(OverlayRenderer, ShowsNormalsForDiagnosis) {
    QelVector3 corners[] = {{-50, 60, 80}, {50, 60, 80}, {0, 60, -20}};
    QelVector3 normals[] = {{0, 1, 0}, {0, 1, 0}, {0, -1, 0}};
    uint32_t points[] = {0, 1, 2};
    QelMeshFace face = {};
    face.numPoints = 3;
    face.points = face.normals = points;
    face.faceNormal = {0, 1, 0};
    mesh->vertex = corners;
    mesh->normal = normals;
    mesh->vertices = mesh->normals = 3;
    mesh->face = &face;
    mesh->faces = 1;
    overlay.drawGroundPlane = overlay.drawLights = 0;
    LookFrom({260, 190, 520, 18, 25, 0});
    QelOverlayInput input = Input();
    input.showsNormals = true;
    DrawPicture([&](const QelControlFrame&) { renderer.Render(input); });
    Save("normals");
    const auto [x, y] = PixelOf(float4(-50, 64, 80, 1));
    EXPECT_GT(ColorAt(x, y)[1], ColorAt(x, y)[0] + 60); // green, on the side that it points to
    const auto [edgeX, edgeY] = PixelOf(float4(0, 60, 80, 1));
    EXPECT_GT(ColorAt(edgeX, edgeY)[0], ColorAt(edgeX, edgeY)[2] + 100); // a wrong one: yellow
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
