/*
 * Draws the widget of a point light into a picture and then into the key buffer that tells which
 * handle lies under a pixel. A selected light must leave keys at its inner and outer attenuation
 * radius, and one that isn't selected must leave none there.
 */
#include "overlay/widgets/lights/QelPointLightWidget.h"

#include "tests/overlay/ControlStage.h"

namespace {

class PointLightWidget : public ControlStage {
protected:
    QelLight light = MakeStageLight(kQelLightPoint, {-40, 110, 60}, {0, 0, 0});
    const QelPointLightColorTable colors;
};

TEST_F(PointLightWidget, ShowsWhereASelectedLightFades) {
    light.attenuationOn = 1;
    DrawPicture([this](const QelControlFrame& frame) {
        QelPointLightWidget(frame, light, colors, true).Draw();
        QelPointLightWidget(frame, MakeStageLight(kQelLightPoint, {90, 90, 100}, {}), colors, false)
            .Draw();
    });
    Save("point_light");

    // Only the selected light can be grabbed, at both spheres.
    DrawKeys([this](const QelControlFrame& frame) {
        QelPointLightWidget(frame, light, colors, true).Draw();
    });
    // Points on the light's own x axis, at each radius, land on the spheres once moved to the
    // world.
    const QelSSEMatrix toWorld = light.transform;
    EXPECT_TRUE(HasKeyNear(toWorld * float4(light.attenuationInner, 0, 0, 1), 50));
    EXPECT_TRUE(HasKeyNear(toWorld * float4(light.attenuationOuter, 0, 0, 1), 51));
    DrawKeys([this](const QelControlFrame& frame) {
        QelPointLightWidget(frame, light, colors, false).Draw();
    });
    EXPECT_FALSE(HasKeyNear(toWorld * float4(light.attenuationInner, 0, 0, 1), 50));
}

} // namespace
