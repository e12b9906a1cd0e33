/*
 * Renders pictures with a background and checks where it lies, where it stays away and which of
 * several pictures a view gets. Each test puts a painted map on a stage's ground, copies the
 * stage's appData into the render state, sets the background fields and then renders. The results
 * are judged against a second stage built with the other constructor flag, against single pixels
 * whose values follow from the painting, or against the same scene rendered in tiles.
 */
#include <algorithm>
#include <cmath>
#include <string>

#include "tests/engine/GroundStage.h"

// A painting behind the ball: red, green, blue and yellow quarters from the top left on.
TEST(GLBackground, LiesWhereTheRayTracedOneDoes) {
    const auto painting = [](float u, float v) {
        if (v < 0.5f) return u < 0.5f ? QelVector4{1, 0, 0, 1} : QelVector4{0, 1, 0, 1};
        return u < 0.5f ? QelVector4{0, 0, 1, 1} : QelVector4{1, 1, 0, 1};
    };
    const struct {
        const char* name;
        void (*prepare)(GroundStage&);
    } pictures[] = {
        {"picture without a place of its own", [](GroundStage&) {}},
        {"picture",
         [](GroundStage& s) {
             s.RenderState().backgroundRect = {0, 0, 200, 320};
         }},
        {"picture in a part",
         [](GroundStage& s) {
             // Rectangles go top, left, bottom, right, so this one takes rows 20 to 120 and
             // columns 40 to 240 of a frame 200 high and 320 wide.
             s.RenderState().backgroundRect = {20, 40, 120, 240};
         }},
        {"sky",
         [](GroundStage& s) {
             s.RenderState().backgroundMode = s.RenderState().backgroundFromIBL = 1;
         }},
        {"sky in place of a picture",
         [](GroundStage& s) { s.RenderState().backgroundFromIBL = 1; }},
    };
    for (const auto& picture : pictures) {
        GroundStage drawn(true), traced(false);
        for (GroundStage* stage : {&drawn, &traced}) {
            stage->AddMap(stage->ground, QelSphereEnvironmentMap, 64, 32, painting);
            // The name also picks the setup: a case gets surroundings and lights only if its name
            // begins with "sky", so renaming one can change what it tests.
            if (std::string(picture.name).starts_with("sky")) {
                stage->ground->isGroundPlaneMaterial = 0;
                stage->AddSurroundings(64, 32, painting);
                stage->PlaceLights();
            }
            stage->RenderState().appData = stage->state->appData;
            stage->RenderState().backgroundImageCount = 1;
            // Runs after the shared values are set, so a case can override them, and runs for both
            // stages, so they differ only in the constructor flag.
            picture.prepare(*stage);
            stage->Show(std::string("background ") + picture.name);
        }
        EXPECT_LT(Difference(drawn, traced), 5) << picture.name;
    }
}

// The host lays these frames over a picture of its own.
TEST(GLBackground, StaysOutOfWhatLiesOverARayTracedPicture) {
    GroundStage stage(true);
    stage.AddMap(stage.ground, QelSphereEnvironmentMap, 64, 32, [](float, float) {
        return QelVector4{0, 1, 0, 1};
    });
    stage.RenderState().appData = stage.state->appData;
    stage.RenderState().backgroundImageCount = 1;
    stage.Show("background");
    // Shows that the background does reach this pixel, without which the zero alpha expected below
    // would prove nothing.
    EXPECT_EQ(stage.At(10, 10).alpha, 255);
    stage.Settings().face_style = k3DStyleRaytraceOverlay;
    stage.Show("background of an overlay");
    EXPECT_EQ(stage.At(10, 10).alpha, 0);
}

// A quick cartoon is drawn in another size than it is shown, and its background with it.
TEST(GLBackground, StaysInItsPlaceBehindAQuickCartoon) {
    GroundStage stage(true);
    const auto grey = [](float, float) { return QelVector4{0.5f, 0.5f, 0.5f, 1}; };
    stage.AddMap(stage.ground, QelSphereEnvironmentMap, 64, 32, grey);
    stage.RenderState().appData = stage.state->appData;
    stage.RenderState().backgroundImageCount = 1;
    // Rows 20 to 120 and columns 40 to 280 in the size that is shown, not the one that is drawn.
    stage.RenderState().backgroundRect = {20, 40, 120, 280};
    stage.RenderState().renderQuality = kRenderQualityLow;
    stage.Settings().face_style = k3DStyleCartoon;
    stage.Show("background cartoon");
    // The painting is opaque, so alpha tells where it lies. These columns are 4 pixels inside the
    // left and right edges, and the next two are 5 pixels outside.
    for (const int x : {44, 276})
        EXPECT_EQ(stage.At(x, 60).alpha, 255) << x;
    for (const int x : {35, 285})
        EXPECT_EQ(stage.At(x, 60).alpha, 0) << x;
    EXPECT_EQ(stage.At(60, 130).alpha, 0);
    // Whatever scaling the smaller drawing needs must not be left behind in the render state, or
    // the next frame would start from a wrong rectangle.
    EXPECT_EQ(stage.RenderState().backgroundRect.right, 280);
}

// A grey picture for each of four views, the leftmost the darkest.
TEST(GLBackground, IsThatOfEachViewsOwnCamera) {
    GroundStage stage(true);
    stage.AddMap(stage.ground, QelSphereEnvironmentMap, 256, 32, [](float u, float) {
        // Gives four flat steps, one for each quarter of the map's width: u = 0.3 falls in the
        // second and gets 0.25 + 0.125 = 0.375, which is 96 of 255.
        const float grey = std::floor(u * 4) / 4 + 0.125f;
        return QelVector4{grey, grey, grey, 1};
    });
    stage.RenderState().appData = stage.state->appData;
    stage.RenderState().backgroundImageCount = 4;
    stage.RenderState().viewCount = 4;
    // 160 pixels per inch over 40 lines per inch leaves 4 pixels for each line, one for each view.
    stage.RenderState().resolution = 160;
    stage.Settings().linesPerInch = 40;
    stage.Settings().viewSpreadPercent = 100;
    stage.Settings().stereoEnabled = 1;
    stage.Settings().stereoType = k3DStereoVerticalInterlaced;
    const int greys[] = {223, 159, 96, 32}; // from the rightmost on
    for (int view = 1; view <= 4; ++view) {
        stage.Settings().stereoViewIndex = view;
        stage.Show("background view " + std::to_string(view));
        EXPECT_NEAR(stage.At(10, 10).red, greys[view - 1], 3) << view;
    }
    // With index 0 the views are interlaced in one picture, so the first four columns must show
    // views 1 to 4 in turn.
    stage.Settings().stereoViewIndex = 0;
    stage.Show("background lens sheet");
    for (int x = 0; x < 4; ++x)
        EXPECT_NEAR(stage.At(x, 10).red, greys[x], 3) << x;
}

// Two pictures for three views: a spot at the upper left that moves to the left.
TEST(GLBackground, IsMadeForViewsBetweenThePictures) {
    GroundStage drawn(true), traced(false);
    for (GroundStage* stage : {&drawn, &traced}) {
        stage->AddMap(stage->ground, QelSphereEnvironmentMap, 640, 200, [](float u, float v) {
            // Each half of the map holds one picture. The spot's centre is at 0.15 of the width in
            // the left one and at 0.2 in the right one, which in 320 columns is 48 and 64. The
            // factor 1.6 is 320 / 200 and keeps the spot round.
            const float x = u < 0.5f ? 2 * u - 0.15f : 2 * u - 1.2f;
            const float grey = (0.12f - std::hypot(x * 1.6f, v - 0.25f)) * 20;
            return QelVector4{grey, grey, grey, 1};
        });
        stage->RenderState().appData = stage->state->appData;
        stage->RenderState().backgroundImageCount = 2;
        stage->RenderState().viewCount = 3;
        stage->RenderState().resolution = 120;
        stage->Settings().linesPerInch = 40;
        stage->Settings().viewSpreadPercent = 100;
        stage->Settings().stereoEnabled = 1;
        stage->Settings().stereoType = k3DStereoVerticalInterlaced;
        // The middle one of three views, which has no picture of its own and must show the spot
        // halfway, at column 56.
        stage->Settings().stereoViewIndex = 2;
        stage->Show("background between");
        // Start values that fail both checks if no bright pixel is found.
        int left = 320, right = 0;
        for (int x = 0; x < 100; ++x)
            if (stage->At(x, 50).red > 128) left = std::min(left, x), right = x;
        EXPECT_NEAR((left + right) / 2, 56, 2); // between 48 and 64
        // Red passes 128 within about 0.095 of the height, or 19 pixels, from the centre, so a
        // whole spot is about 38 wide.
        EXPECT_GT(right - left, 30);
    }
    EXPECT_LT(Difference(drawn, traced), 2);
}

// Rendering in tiles must give the same picture as rendering in one go, with the background and
// the reflecting ground running on across the seams.
TEST(GLBackground, GoesOnFromTileToTile) {
    const auto prepare = [](GroundStage& stage) {
        const auto painting = [](float u, float v) { return QelVector4{u, v, 0.5f, 1}; };
        stage.AddMap(stage.ground, QelSphereEnvironmentMap, 64, 32, painting);
        stage.RenderState().appData = stage.state->appData;
        stage.RenderState().backgroundImageCount = 1;
        stage.RenderState().backgroundRect = {20, 40, 160, 300};
        stage.ground->reflection = 0.5f;
    };
    GroundStage whole(true), tiled(true);
    prepare(whole);
    prepare(tiled);
    EXPECT_EQ(whole.Render(), QEL_ERROR_NONE);
    int different = 0;
    // The tiles cover the frame without overlap. Their seams, at row 90 and at column 150 below
    // it, both cut through the background rectangle.
    for (const QelRect tile : {QelRect{0, 0, 90, 320}, {90, 0, 200, 150}, {90, 150, 200, 320}}) {
        tiled.record->drawBuffer.tileRect = tile;
        ASSERT_EQ(tiled.Render(), QEL_ERROR_NONE);
        for (int y = tile.top; y < tile.bottom; ++y)
            for (int x = tile.left; x < tile.right; ++x) {
                const HostStage::Pixel a = whole.At(x, y);
                // A tile's pixels are counted from its own top left corner: column 150 of the
                // frame is column 0 of the third tile.
                const HostStage::Pixel b = tiled.At(x - tile.left, y - tile.top);
                // A pixel counts once if red, green and alpha together differ by more than 6. Blue
                // is left out, being constant in the painting.
                different += std::abs(a.red - b.red) + std::abs(a.green - b.green) +
                                 std::abs(a.alpha - b.alpha) >
                             6;
            }
    }
    EXPECT_LE(different, 40) << "but for edges";
}
