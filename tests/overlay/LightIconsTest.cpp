#include "overlay/widgets/lights/QelLightIcons.h"

#include "tests/overlay/ControlStage.h"

namespace {

class LightIcons : public ControlStage {
protected:
    Draw Icons(const std::vector<QelLight>& lights) const {
        return [this, &lights](const QelControlFrame& frame) {
            QelLightIcons icons(frame, colors);
            for (const QelLight& light : lights)
                icons.Draw(light, &light == &lights.front());
        };
    }

    const InfiniteLightWidgetColorScheme colors;
};

TEST_F(LightIcons, PointToTheLightsOutsideTheView) {
    std::vector<QelLight> lights = {
        MakeStageLight(kQelLightInfinite, {1, 1, 0.2f}, {0, 0, 0}),
        MakeStageLight(kQelLightInfinite, {-1, 0.3f, 0}, {0, 0, 0}),
        MakeStageLight(kQelLightInfinite, {-1, 0.3f, 0}, {0, 0, 0}),
        MakeStageLight(kQelLightSpot, {0, -900, 0}, {0, 0, 0}),
        MakeStageLight(kQelLightPoint, {300, 0, 900}, {0, 0, 0}),
        MakeStageLight(kQelLightPoint, {0, 90, 0}, {0, 0, 0}),
    };
    lights[3].color = {0.2f, 0.1f, 0.35f};
    DrawPicture(Icons(lights));
    Save("light_icons");
    DrawKeys(Icons(lights));
    SaveKeys("light_icons_keys");
    EXPECT_EQ(controls.Array().count, 5u);
}

TEST_F(LightIcons, PointToTheLightsBesideAnOrthographicView) {
    state->orthographic = 1;
    LookFrom({0, 0, 420, 0, 0, 0});
    const std::vector<QelLight> lights = {MakeStageLight(kQelLightPoint, {-900, 0, 0}, {0, 0, 0})};
    DrawKeys(Icons(lights));
    EXPECT_EQ(KeyAt(10, kHeight / 2), 60u);
}

TEST_F(LightIcons, FillTheBorderAndGoOn) {
    const std::vector<QelLight> lights(200,
                                       MakeStageLight(kQelLightInfinite, {1, 1, 0}, {0, 0, 0}));
    DrawKeys(Icons(lights));
    EXPECT_EQ(controls.Array().count, 200u);
}

} // namespace
