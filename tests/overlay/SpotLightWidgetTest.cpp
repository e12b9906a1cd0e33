/*
 * Checks the handles of spot lights through the keys they leave in the key buffer, the hover state
 * and the number of control vertices or parts gathered in the controls array. The fixture's
 * DrawAll draws the light as it stands at that moment, so a test may change the light or the
 * camera before each drawing.
 */
#include "overlay/widgets/lights/QelSpotLightWidget.h"

#include "tests/overlay/ControlStage.h"

namespace {

class SpotLightWidget : public ControlStage {
protected:
    void DrawAll(const QelControlFrame& frame) const {
        QelSpotLightWidget(frame, light, colors, 300).Draw();
    }

    QelLight light = MakeStageLight(kQelLightSpot, {-60, 160, 60}, {0, 0, 0});
    const QelSpotLightColorTable colors;
};

TEST_F(SpotLightWidget, ShowsConesAndWhereTheLightFades) {
    light.attenuationOn = 1;
    const QelLight other = MakeStageLight(kQelLightSpot, {130, 100, 100}, {0, 0, 0});
    DrawPicture([&](const QelControlFrame& frame) {
        DrawAll(frame);
        QelSmallSpotLight(frame, other, colors).Draw();
    });
    Save("spot_light");
    DrawKeys([this](const QelControlFrame& frame) { DrawAll(frame); });
    SaveKeys("spot_light_keys");
    // The line along the axis leaves the coils whole.
    const QelSSEMatrix toWorld = light.transform;
    EXPECT_TRUE(HasKeyNear(toWorld * float4(0, 0, -59, 1), 9));
    // Nine pixels in a row, from four left of the point to four right of it, must all carry some
    // key.
    const auto [x, y] = PixelOf(toWorld * float4(0, 0, -59, 1));
    for (int i = -4; i <= 4; ++i)
        EXPECT_NE(KeyAt(x + i, y), 0u);
}

TEST_F(SpotLightWidget, LightsOnlyThePartUnderThePointer) {
    // The light's index sits above the low 16 bits and the part's key within them, so both must
    // match: part 21 of light 0 stays unlit.
    view.hoveredControlKey = 1 << 16 | 21; // a handle of the second selected light
    DrawPicture([](const QelControlFrame& frame) {
        EXPECT_FALSE(QelControlParts(frame, 0).IsHovered(21));
        EXPECT_TRUE(QelControlParts(frame, 1).IsHovered(21));
        EXPECT_FALSE(QelControlParts(frame, 1).IsHovered(22));
    });
}

TEST_F(SpotLightWidget, HasFourSidesWhenSeenAlongItsAxis) {
    light = MakeStageLight(kQelLightSpot, {0, 0, 300}, {0, 0, 0});
    LookFrom({0, 0, 500, 0, 0, 0});
    DrawKeys([this](const QelControlFrame& frame) { DrawAll(frame); });
    // The axis runs along z, straight at this camera. Seen from the x axis below, the count
    // halves.
    EXPECT_EQ(controls.Array().count, 16u); // of two cones, with their handles
    LookFrom({500, 0, 0, 0, 90, 0});
    DrawKeys([this](const QelControlFrame& frame) { DrawAll(frame); });
    EXPECT_EQ(controls.Array().count, 8u);
}

} // namespace
