#include "overlay/QelGLOverlayRenderer.h"

#include <GL/gl.h>

#include <set>

#include "gl/context/QelGLContextManager.h"
#include "gl/context/QelGLExtraBuffer.h"
#include "gl/frame/QelMaterialBinder.h"
#include "host/controls/OverlayImages.h"
#include "host/controls/WidgetModels.h"
#include "math/QelVector.h"
#include "overlay/QelItemBuffer.h"
#include "overlay/QelOverlayLights.h"
#include "overlay/QelOverlayPass.h"
#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "records/RenderRecord.h"
#include "records/controls/QelDrevaneControlState.h"
#include "records/controls/QelPathOverlay.h"
#include "tests/base/LogCapture.h"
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

    for (const bool filterRuns : {false, true}) {
        state->lightingEffectsMode = filterRuns;
        ReadKeys();
        const QelCanvasControlRecord& drag = renderer.Controls().records[0];
        EXPECT_EQ(drag.controlID, kQelCanvasDrag);
        EXPECT_EQ(drag.colorKey, 0u);
        EXPECT_GT(drag.interactionPlane.y - drag.interactionPlane.x, 100); // the model's rectangle
    }
}

TEST_F(OverlayRenderer, ShowsHandlesOverTheModelOfAnotherLight) {
    WidgetModel sun;
    BuildInfiniteLightModel(&sun);
    overlay.currentWidgetRenderSettings.infiniteLightWidgetScene = sun.Scene();
    overlay.currentWidgetRenderSettings.infiniteLightWidgetGeometry = sun.DisplayList();
    state->lightingEffectsMode = 1;
    state->lightingEffectsPlane = {0, 0, 1, 0};
    const float4 lit(45, 0, 0, 1); // before the model, beside its ring
    nodes[2].matrix = MakeStageLight(kQelLightSpot, {45, 0, 140}, {45, 0, 0}).transform;
    const char* selected[] = {lights[0].id, lights[2].id};
    overlay.selectedLightIDs = selected;
    const auto handleWith = [&](int lightCount) {
        overlay.selectedLightCount = lightCount;
        LookFrom({0, 0, 420, 0, 0, 0});
        DrawPicture([this](const QelControlFrame&) { renderer.Render(Input()); });
        const auto [x, y] = PixelOf(lit);
        return ColorAt(x, y);
    };
    EXPECT_EQ(handleWith(2), handleWith(1));
}

// Without a buffer of the host's, or with an empty one, models are drawn all the same.
TEST_F(OverlayRenderer, NeedsNoBufferFromTheHost) {
    WidgetModel sun;
    BuildInfiniteLightModel(&sun);
    overlay.currentWidgetRenderSettings.infiniteLightWidgetScene = sun.Scene();
    overlay.currentWidgetRenderSettings.infiniteLightWidgetGeometry = sun.DisplayList();
    overlay.drawGroundPlane = overlay.drawLights = 0;
    QelHostOffscreenBuffer* const lent = overlay.reusableSkerrowOffscreenBuffer;
    QelHostOffscreenBuffer empty = *lent;
    empty.width = empty.height = 0;
    const auto draw = [this](QelHostOffscreenBuffer* buffer) {
        overlay.reusableSkerrowOffscreenBuffer = buffer;
        LookFrom({260, 190, 520, 18, 25, 0});
        DrawPicture([this](const QelControlFrame&) { renderer.Render(Input()); });
        return ReadPicture();
    };
    for (const int light : {0, 2}) { // a spot light has handles
        Select(light);
        const std::vector<uint8_t> reference = draw(lent);
        EXPECT_EQ(draw(nullptr), reference);
        EXPECT_EQ(draw(&empty), reference);
        Select(3);
        EXPECT_NE(draw(lent), reference);
    }
    ReadKeys();
    EXPECT_FALSE(renderer.AxisReport());
    Select(0);
    ReadKeys(); // the empty buffer has no pixels to measure in
    ASSERT_TRUE(renderer.AxisReport());
    EXPECT_GT(Length(renderer.AxisReport()->directions.axes[0]), 20);
}

// A view may lie anywhere in the host's window.
TEST_F(OverlayRenderer, TellsPlacesInTheHostsWindow) {
    WidgetModel sun;
    BuildInfiniteLightModel(&sun);
    overlay.currentWidgetRenderSettings.infiniteLightWidgetScene = sun.Scene();
    overlay.currentWidgetRenderSettings.infiniteLightWidgetGeometry = sun.DisplayList();
    QelDrevaneControlState panel = {};
    panel.mode = 1;
    overlay.drevaneControlState = &panel;
    overlay.selectedNodes = &selectedNode;
    overlay.selectedNodeCount = 1;
    state->lightingEffectsPlane = {0, 0, 1, 0};
    struct Places {
        QelVector2 panel, ring, sun;
    };
    const auto find = [this](int left, int top) {
        state->viewRect = {top, left, top + kHeight, left + kWidth};
        Places places = {};
        const auto look = [&] {
            LookFrom({260, 190, 520, 18, 25, 0});
            ReadKeys();
            const QelCanvasControlArray& array = renderer.Controls();
            for (uint64_t i = 0; i < array.count; ++i) {
                const QelCanvasControlRecord& record = array.records[i];
                const QelMatrix &panelMatrix = record.drevane.panelToScreen,
                                &ringMatrix = record.ring.panelToScreen;
                if (record.controlID == kQelDrevaneHandle)
                    places.panel = {panelMatrix.m[12], panelMatrix.m[13]};
                if (record.controlID == kQelIntensityRing)
                    places.ring = {ringMatrix.m[12], ringMatrix.m[13]};
                if (record.controlID == kQelCanvasDrag && record.interactionPlane.x != 0)
                    places.sun = {record.interactionPlane.x, record.interactionPlane.z};
            }
        };
        Select(2);
        look();
        Select(0);
        state->lightingEffectsMode = 1;
        look();
        state->lightingEffectsMode = 0;
        return places;
    };
    const Places corner = find(0, 0), moved = find(70, 30);
    const std::pair<QelVector2, QelVector2> all[] = {
        {corner.panel, moved.panel}, {corner.ring, moved.ring}, {corner.sun, moved.sun}};
    for (const auto& [before, after] : all) {
        EXPECT_NE(before.x, 0);
        EXPECT_NEAR(after.x - before.x, 70, 0.01f);
        EXPECT_NEAR(after.y - before.y, 30, 0.01f);
    }
}

// A host keeps the texts that it has drawn, by what stands before "=".
TEST_F(OverlayRenderer, AsksForEverySizeByAnotherKey) {
    static std::set<std::string> keys;
    static int texts;
    QelGLOverlayRenderer counting([](const char* name, void* buffer, uint32_t size) -> int16_t {
        const std::string text = name;
        if (text.starts_with("$$$")) {
            ++texts;
            keys.insert(text.substr(0, text.find('=')));
        }
        return ServeEditorResource(name, buffer, size);
    });
    overlay.drawDimensionLabels = 1;
    for (const float height : {60.0f, 60.0f, 70.0f, 80.0f}) {
        scene->globalBoundingBox.xMax = scene->globalBoundingBox.zMax = height;
        LookFrom({260, 190, 520, 18, 25, 0});
        DrawPicture([&](const QelControlFrame&) { counting.Render(Input()); });
    }
    EXPECT_EQ(texts, 6); // width and depth of three sizes
    EXPECT_EQ(keys.size(), 6u);
}

// Red, green and blue for the small cones, alpha for what is selected.
TEST_F(OverlayRenderer, ShowsWhatLiesBehindTheSceneFaintly) {
    lights[0] = MakeStageLight(kQelLightSpot, {-20, 0, -150}, {-20, 0, 200});
    const auto render = [&](const float4& factor) {
        QelControlStyles styles;
        styles.groundPlane.hiddenLinesFactor = factor;
        const auto found = QelFindOverlayLights(displayList, overlay);
        DrawPicture([&](const QelControlFrame& frame) {
            QelOverlayLights(frame, styles, found, 100, 0, *state).DrawUnselected();
        });
        return ReadPicture();
    };
    nodes[2].matrix = lights[0].transform;
    LookFrom({0, 0, 520, 0, 0, 0});
    const std::vector<uint8_t> none = render({0, 0, 0, 0}), red = render({0.5f, 0, 0, 0});
    int redder = 0, greener = 0;
    for (size_t i = 0; i < none.size(); i += 3) {
        redder += red[i] > none[i] + 30;
        greener += red[i + 1] != none[i + 1];
    }
    EXPECT_GT(redder, 20);
    EXPECT_EQ(greener, 0);
}

// For a host that wants to know what lies where, and nothing else. It never throws.
TEST_F(OverlayRenderer, FindsControlsByThemselves) {
    overlay.selectedNodes = &selectedNode;
    overlay.selectedNodeCount = 1;
    LookFrom({180, 160, 420, 20, 23, 0});
    const auto record = std::make_unique<RenderRecord>();
    QelScene* const scenes[] = {scene.get()};
    std::vector<uint32_t> keys(size_t(kWidth) * kHeight);
    record->data = const_cast<QelScene**>(scenes);
    record->displayList = &displayList;
    record->renderState = *state;
    record->overlayState = overlay;
    record->renderState.hostGLState = 1;
    record->renderState.screenBufferWidth = kWidth;
    record->renderState.screenBufferHeight = kHeight;
    record->renderState.itemBuffer.pixels = reinterpret_cast<uint8_t*>(keys.data());
    record->renderState.itemBuffer.allTileRect = {0, 0, kHeight, kWidth};

    QelGLContextManager context;
    context.UpdateFromRenderRecord(*record);
    ASSERT_TRUE(context.CheckContext([] { return true; }));
    ASSERT_TRUE(context.Activate(false));
    const QelOverlayView view = {camera, state->viewRect};
    bool fails = false;
    const QelOverlayTools tools = {context, [&](const QelOverlayView&) -> QelOverlayScenery {
                                       if (fails) throw std::runtime_error("");
                                       return {.drawDepth = [] {}};
                                   }};
    const auto find = [&] { return QelFindControls(renderer, *record, {&view, 1}, tools); };
    EXPECT_TRUE(find());
    const auto [x, y] = PixelOf(float4(60, 0, 80, 1));
    EXPECT_EQ(keys[size_t(y * kWidth + x)] & 0xFFFFFF, 81u);
    EXPECT_EQ(record->renderState.canvasControls, &renderer.Controls());
    fails = true;
    EXPECT_FALSE(find());
    fails = false;
    EXPECT_TRUE(find());
    record->renderState.itemBuffer.allTileRect.right = 0;
    const LogCapture log;
    EXPECT_FALSE(find());
    EXPECT_TRUE(log.Contains("Readback LEFT/RIGHT  invalid dimensions!"));
    record->renderState.itemBuffer.allTileRect.right = kWidth + 1;
    EXPECT_FALSE(find());
    EXPECT_TRUE(log.Contains("Readback RIGHT out of buffer bounds!"));
    record->displayList = nullptr;
    EXPECT_FALSE(find());
}

} // namespace
