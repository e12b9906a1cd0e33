#include "host/controls/ControlsView.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "host/controls/OverlayImages.h"
#include "host/models/ModelLayer.h"
#include "records/QelPluginSelector.h"
#include "records/QelRenderStyle.h"
#include "records/controls/QelOnCanvasControlID.h"
#include "records/controls/QelOverlayProjectionState.h"

namespace {

// A wall that faces the viewer, selected.
class ControlsViewTest : public testing::Test {
protected:
    ControlsViewTest() {
        std::filesystem::remove(WallPath());
        layer.FillRecord(&editor.Record());
        for (QelDLNode* node = editor.Record().displayList->rootNode->firstChild; node;
             node = node->nextSibling)
            if (node->nodetype == QelDLGeometryNode && node->mesh->meshKind != kQelMeshGroundPlane)
                wall = node;
    }

    static std::string WallPath() {
        return std::filesystem::temp_directory_path() /
               ("wall" + std::to_string(getpid()) + ".obj");
    }
    static std::string WriteWall() {
        std::ofstream(WallPath()) << "v -1 0 0\nv 1 0 0\nv 1 2 0\nv -1 2 0\n"
                                     "vt 0.2 0.2\nvt 0.8 0.2\nvt 0.8 0.8\nvt 0.2 0.8\n"
                                     "f 1/1 2/2 3/3 4/4\n";
        return WallPath();
    }

    void SelectWall(ControlsView* view) {
        view->State().drawSelection = 1;
        view->State().selectedNodes = &wall;
        view->State().selectedNodeCount = 1;
    }

    // The sum of the three colours.
    static int Brightness(const ControlsView& view, int x, int y) {
        const std::vector<uint8_t> picture = view.Window().ReadPicture();
        const uint8_t* pixel = &picture[3 * (size_t(y) * 320 + x)];
        return pixel[0] + pixel[1] + pixel[2];
    }

    // As NAME.png in the folder that QUILLMERE_PICTURES names, to look at.
    void SavePicture(const ControlsView& view, const char* name) const {
        if (const char* folder = std::getenv("QUILLMERE_PICTURES"))
            view.SavePicture(std::string(folder) + "/" + name + ".png");
    }

    // As the editor does it without a window.
    void DrawIntoMemory(const char* name) {
        QelRenderState& state = editor.Record().renderState;
        state.shaderProviderFunction = ServeEditorResource;
        state.useRaytracer = 0;
        state.currentRenderSettings.face_style = k3DStyleSmooth;
        editor.Record().overlayState.deviceScale = 1;
        ASSERT_TRUE(editor.Send(kSelectorStampVersion));
        ASSERT_EQ(editor.Send(kSelectorPrepareRenderer), kResultNoError);
        ASSERT_EQ(editor.Send(kSelectorRender), kResultNoError);
        if (const char* folder = std::getenv("QUILLMERE_PICTURES"))
            editor.SavePicture(std::string(folder) + "/" + name + ".png");
    }
    const uint8_t* Pixel(int x, int y) {
        const QelDrawBuffer& buffer = editor.Record().drawBuffer;
        return buffer.pixels + y * std::abs(buffer.rowBytes) + 4 * x;
    }

    const EngineLibrary library;
    ModelLayer layer{WriteWall()};
    Editor editor{library, 320, 240};
    QelDLNode* wall = nullptr;
};

TEST_F(ControlsViewTest, FindsTheCageUnderThePointer) {
    ControlsView view(editor);
    SelectWall(&view);
    view.Draw();
    view.FindControls();
    EXPECT_EQ(view.KeyAt(2, 2), 0u);
    const QelCanvasControlRecord* control = view.ControlAt(120, 90);
    ASSERT_TRUE(control);
    EXPECT_EQ(control->controlID, uint32_t(kQelCageFace));
    // What the host reads there is still valid after the frame.
    EXPECT_EQ(control->projection->itemBuffer->pixels,
              editor.Record().renderState.itemBuffer.pixels);

    // And once more, from the start.
    view.Draw();
    view.FindControls();
    EXPECT_TRUE(view.ControlAt(120, 90));
    EXPECT_EQ(editor.Record().renderState.canvasControls->count, 38u); // two lights
}

TEST_F(ControlsViewTest, LeavesNoListBehind) {
    {
        ControlsView view(editor);
        view.State().drawSelection = 1;
        view.Draw();
        view.FindControls();
        EXPECT_TRUE(editor.Record().renderState.canvasControls);

        // All that lies on the card comes back when it is needed.
        ASSERT_EQ(editor.Send(kSelectorReleaseResources), kResultNoError);
        view.Draw();
        ASSERT_EQ(editor.Send(kSelectorReleaseResources), kResultNoError);
    }
    EXPECT_FALSE(editor.Record().renderState.canvasControls);
}

// Both eyes see the controls, and who looks through a mirror has one of the views turned round.
TEST_F(ControlsViewTest, LiesOverBothViewsOfAStereoPair) {
    ControlsView view(editor);
    SelectWall(&view);
    view.Draw();
    QelRenderSettings& settings = editor.Record().renderState.currentRenderSettings;
    settings.stereoEnabled = 1;
    settings.eyeSeparation = 30;
    const auto findIn = [&](uint32_t type) {
        settings.stereoType = type;
        view.FindControls();
        std::vector<uint32_t> keys;
        for (int y = 0; y < 240; ++y)
            for (int x = 0; x < 320; ++x)
                keys.push_back(view.KeyAt(x, y));
        return keys;
    };
    const std::vector<uint32_t> parallel = findIn(k3DStereoSideBySideParallel);
    EXPECT_NE(parallel[110 * 320 + 70], 0u);
    EXPECT_NE(parallel[110 * 320 + 230], 0u);
    const std::vector<uint32_t> mirrored = findIn(k3DStereoSideBySideMirrorSplit);
    EXPECT_NE(mirrored, parallel);
    for (int y = 0; y < 240; ++y)
        for (int x = 0; x < 160; ++x) {
            ASSERT_EQ(mirrored[y * 320 + x], parallel[y * 320 + 159 - x]);
            ASSERT_EQ(mirrored[y * 320 + 160 + x], parallel[y * 320 + 160 + x]);
        }
}

// A cartoon is a single view, whatever the stereo settings say.
TEST_F(ControlsViewTest, FindsTheControlsOfACartoonWhereItShowsThem) {
    ControlsView view(editor);
    SelectWall(&view);
    QelRenderSettings& settings = editor.Record().renderState.currentRenderSettings;
    settings.face_style = k3DStyleCartoon;
    settings.stereoType = k3DStereoSideBySideParallel;
    settings.eyeSeparation = 30;
    const auto find = [&](bool stereo) {
        settings.stereoEnabled = stereo;
        view.Draw();
        view.FindControls();
        std::vector<uint32_t> keys;
        for (int i = 0; i < 320 * 240; ++i)
            keys.push_back(view.KeyAt(i % 320, i / 320));
        return keys;
    };
    const std::vector<uint32_t> single = find(false);
    EXPECT_TRUE(find(true) == single);
    settings.face_style = k3DStyleSmooth;
    EXPECT_FALSE(find(true) == single);
}

TEST_F(ControlsViewTest, LightsUpTheMaterialUnderThePointer) {
    ControlsView view(editor);
    SelectWall(&view);
    view.State().currentWidgetRenderSettings.axisWidgetScene = nullptr;
    view.Draw();
    const int before = Brightness(view, 150, 130);
    view.State().hoveredMaterial = editor.Record().displayList->materials.begin()[0];
    view.Draw();
    EXPECT_GT(Brightness(view, 150, 130), before + 20);
}

TEST_F(ControlsViewTest, LeavesThePictureBelowTheControls) {
    ControlsView view(editor);
    editor.Record().renderState.clearColorWithDepth = 1;
    view.Draw();
    EXPECT_GT(Brightness(view, 150, 130), 300); // the wall
}

TEST_F(ControlsViewTest, ShowsTheGroundInPicturesThatGoStraightToTheScreen) {
    ControlsView view(editor);
    const auto lightest = [&] {
        view.Window().Clear();
        EXPECT_EQ(editor.Send(kSelectorRender), kResultNoError);
        int brightness = 0;
        for (int y = 170; y < 240; ++y)
            brightness = std::max(brightness, Brightness(view, 20, y));
        return brightness;
    };
    const int without = lightest();
    view.State().onScreenOverlay = 1;
    EXPECT_GT(lightest(), without + 40); // a line of the grid
}

// The plate is there before the model, and the model's shadow falls on it.
TEST_F(ControlsViewTest, ShowsTheRoomOfA3DPrinter) {
    ControlsView view(editor);
    RenderRecord& record = editor.Record();
    record.overlayState.printVolumeView = record.overlayState.drawGroundPlane = 1;
    const auto scale = static_cast<float>(record.renderState.documentScale.scale);
    record.printSettings.PrintVolume = {6 * scale, 6 * scale, 3 * scale};
    view.Window().Clear();
    ASSERT_EQ(editor.Send(kSelectorRender), kResultNoError);
    SavePicture(view, "printer");
    const int plate = 3 * 0x54;
    EXPECT_NEAR(Brightness(view, 100, 210), plate, 60);
    EXPECT_GT(Brightness(view, 160, 120), plate + 60); // the wall hides it
    EXPECT_EQ(record.renderState.currentRenderSettings.face_style, k3DStyleSmooth);
}

TEST_F(ControlsViewTest, ShowsTheRoomOfA3DPrinterInMemory) {
    RenderRecord& record = editor.Record();
    record.overlayState.printVolumeView = record.overlayState.drawGroundPlane = 1;
    const auto scale = static_cast<float>(record.renderState.documentScale.scale);
    record.printSettings.PrintVolume = {6 * scale, 6 * scale, 3 * scale};
    record.printSettings.showBuildVolume = 1;
    DrawIntoMemory("printer in memory");
    EXPECT_NEAR(Pixel(100, 210)[0], 0x54, 20); // the plate
    EXPECT_EQ(Pixel(100, 210)[3], 255);
    EXPECT_GT(Pixel(160, 120)[0], 0x54 + 20); // the wall
}

// The host draws the handles into a corner of its own, and measures them there.
TEST_F(ControlsViewTest, ShowsTheHandlesAlone) {
    WidgetModel model;
    BuildAxisModel(&model);
    RenderRecord& record = editor.Record();
    QelWidgetRenderSettings& settings = record.overlayState.currentWidgetRenderSettings;
    settings.drawAxisWidgetOnly = 1;
    settings.axisWidgetVisibilityFlags = 1 | 1 << 18;
    settings.axisWidgetScene = model.Scene();
    settings.axisWidgetGeometry = model.DisplayList();
    QelRenderState& state = record.renderState;
    state.fieldOfView = 30;
    state.currentCameraPosition.position = {0, 0, 1200, 0, 0, 0};
    DrawIntoMemory("axes");
    EXPECT_GT(Pixel(200, 120)[2], Pixel(200, 120)[0] + 50); // x is red, in a buffer of BGRA
    EXPECT_GT(Pixel(160, 80)[1], Pixel(160, 80)[2] + 30);
    EXPECT_EQ(Pixel(20, 20)[3], 0);

    state.currentRenderSettings.face_style = k3DStyleFaceIDs;
    ASSERT_EQ(editor.Send(kSelectorRender), kResultNoError);
    const uint8_t* id = Pixel(200, 120);
    EXPECT_GT(id[0] + 256 * id[1], 0);
    const QelVector3* axes = settings.axisScreenDeltas;
    EXPECT_NEAR(axes[0].x, 96, 2); // 256 units at that distance
    EXPECT_NEAR(std::fabs(axes[1].y), 96, 2);

    // They have the size and the place of the object.
    state.objectPlacement.scales = {2, 1, 1};
    state.objectPlacement.currentObjectPosition.position = {0, 0, 200, 0, 0, 0};
    ASSERT_EQ(editor.Send(kSelectorRender), kResultNoError);
    EXPECT_NEAR(axes[0].x, 2 * 96 * 1.2f, 4);
    EXPECT_NEAR(std::fabs(axes[1].y), 96 * 1.2f, 3);
    EXPECT_NE(Pixel(310, 120)[3], 0); // the arrow of x reaches out of the view
}

// What a cut has removed hides no controls, also where bodies show as boxes.
TEST_F(ControlsViewTest, ShowsControlsBehindACut) {
    ControlsView view(editor);
    QelRenderState& state = editor.Record().renderState;
    QelRenderSettings& settings = state.currentRenderSettings;
    state.contextRenderSettings = settings;
    state.contextRenderSettings.render_faces = state.contextRenderSettings.render_edges = 0;
    view.State().drawGroundPlane = 1;
    view.State().currentWidgetRenderSettings.overlayLineColor = {1, 0, 0};
    const auto draw = [&](uint64_t style, bool cut) {
        settings.face_style = style;
        state.clipPlane.enabled = cut;
        view.Draw();
        SavePicture(view, cut ? "behind a cut" : "behind a wall");
        return view.Window().ReadPicture();
    };
    const auto redPixels = [](const std::vector<uint8_t>& picture) {
        int count = 0;
        for (size_t i = 0; i < picture.size(); i += 3)
            count += picture[i] > picture[i + 1] + 60;
        return count;
    };
    const int hidden = redPixels(draw(k3DStyleSmooth, false));
    const int behindCut = redPixels(draw(k3DStyleSmooth, true));
    EXPECT_GT(behindCut, hidden + 20);
    EXPECT_NEAR(redPixels(draw(k3DStyleBoundingBox, true)), behindCut, 10);
}

// Which face lies where in the texture, and the mark at the place that other views look at.
TEST_F(ControlsViewTest, FindsFacesInTheTextureThatIsPainted) {
    ControlsView view(editor);
    RenderRecord& record = editor.Record();
    QelRenderSettings& settings = record.renderState.currentRenderSettings;
    view.Draw();
    settings.projection = QEL_PROJECT_UV;
    record.overlayState.crosshairOnly = record.overlayState.drawCrosshair = 1;
    record.overlayState.crosshairPosition = {0.5f, 0.5f, 0};
    view.Window().Clear();
    const int ground = Brightness(view, 160, 100);
    settings.face_style = k3DStyleUnlitTexture;
    ASSERT_EQ(editor.Send(kSelectorRender), kResultNoError);
    SavePicture(view, "crosshair");
    EXPECT_GT(Brightness(view, 160, 100), ground + 200);
    settings.face_style = k3DStyleFaceIDs;
    ASSERT_EQ(editor.Send(kSelectorRender), kResultNoError);
    EXPECT_NE(view.KeyAt(160, 120), view.KeyAt(2, 2));
}

} // namespace
