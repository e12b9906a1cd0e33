#include "overlay/widgets/ground/QelGroundGrid.h"

#include "gl/camera/QelGLGroundPlaneSlice.h"
#include "records/print/QelPrintSettings.h"
#include "tests/overlay/ControlStage.h"

namespace {

class GroundGrid : public ControlStage {
protected:
    GroundGrid() {
        overlay.currentWidgetRenderSettings.overlayLineColor = {0.5f, 0.5f, 0.5f};
        state->documentScale.scale = 0.5;
        state->documentScale.unit = 2;
        state->resolution = 72;
    }

    Draw Grid() {
        return [this](const QelControlFrame& frame) {
            const auto ground = QelFindGround(camera, *scene, *state, print.get());
            ASSERT_TRUE(ground);
            grid.Draw(frame, *ground,
                      QelGLComputeGroundPlaneSlice(camera, ground->origin, ground->normal), colors,
                      true);
        };
    }

    QelGroundGrid grid;
    GroundPlaneWidgetColorScheme colors;
    std::unique_ptr<QelPrintSettings> print;
};

TEST_F(GroundGrid, ReachesTheHorizon) {
    LookFrom({180, 60, 420, 5, 23, 0});
    DrawPicture(Grid());
    Save("grid");
    const auto [x, y] = PixelOf(float4(150, -60, 0, 1));
    EXPECT_GT(ColorAt(x, y)[0], ColorAt(x, y)[1] + 100); // the x axis
}

TEST_F(GroundGrid, ShowsThePrintersPlate) {
    print = std::make_unique<QelPrintSettings>();
    print->PrintVolume = {150, 120, 100};
    print->showBuildVolume = 1;
    LookFrom({260, 230, 560, 20, 23, 0});
    DrawPicture(Grid());
    Save("plate");
    const auto [x, y] = PixelOf(float4(130, -60, 95, 1));
    EXPECT_EQ(ColorAt(x, y)[0], ColorAt(x, y)[2]); // grey, unlike the background
    const auto [outX, outY] = PixelOf(float4(160, -60, 95, 1));
    EXPECT_NE(ColorAt(outX, outY)[0], ColorAt(outX, outY)[2]);
}

TEST_F(GroundGrid, StandsThePrintersRoomOnThePlate) {
    print = std::make_unique<QelPrintSettings>();
    print->PrintVolume = {150, 120, 100}; // 2 units for each millimetre
    const auto ground = QelFindGround(camera, *scene, *state, print.get());
    ASSERT_TRUE(ground);
    const QelBoundingBox9 box = QelBuildVolumeBox(*ground),
                          lower = QelBuildVolumeBox(*ground, {1, 0.5f, 1});
    EXPECT_EQ(box.xMin, -150);
    EXPECT_EQ(box.zMax, 120);
    EXPECT_NEAR(box.yMin, -61, 0.01f); // half a percent below
    EXPECT_NEAR(box.yMax, 139, 0.01f);
    EXPECT_NEAR(lower.yMax - lower.yMin, 100, 0.01f);
    EXPECT_EQ(lower.yCentre, box.yCentre);
}

} // namespace
