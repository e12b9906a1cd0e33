#include "overlay/widgets/lights/QelLightOutlineWidget.h"

#include <cmath>

#include "tests/overlay/ControlStage.h"

namespace {

// A layer that lies flat before the viewer.
class LightOutline : public ControlStage {
protected:
    LightOutline() {
        scene->globalBoundingBox = {-160, 160, 0, -120, 120, 0, -1, 0, 0};
        LookFrom({0, 0, 420, 0, 0, 0});
    }

    Draw Outline(const QelLight& light) const {
        return [this, &light](const QelControlFrame& frame) {
            QelLightOutlineWidget(frame, light, plane, styles, 0).Draw();
        };
    }

    int IDAt(const float4& point) const {
        const auto [x, y] = PixelOf(point);
        const QelCanvasControlRecord* record = ControlAt(x, y);
        return record ? int(record->controlID) : 0;
    }

    const QelLightingPlane plane = {{0, 0, 1, 0}, {100, 0, 0, 1}};
    const QelControlStyles styles;
};

TEST_F(LightOutline, ShowsWhatASpotLightLights) {
    QelLight light = MakeStageLight(kQelLightSpot, {-60, 0, 140}, {0, 0, 0});
    light.falloff = 60;
    light.spotExponent = 5;
    DrawPicture(Outline(light));
    Save("outline_spot");
    DrawKeys(Outline(light));
    SaveKeys("outline_spot_keys");
    EXPECT_EQ(IDAt(float4(0, 20, 0, 1)), int(kQelSpotCentre));
    EXPECT_EQ(IDAt(float4(-155, 110, 0, 1)), 0);
}

// The plane's reference is where the host drags that end.
TEST_F(LightOutline, KeepsTheLongAxisOfACircleUnderThePointer) {
    QelLight light = MakeStageLight(kQelLightSpot, {0, 0, 140}, {0, 0, 0});
    light.falloff = 60;
    const float radius = 140 / std::sqrt(3.0f);
    DrawKeys(Outline(light));
    EXPECT_EQ(IDAt(float4(radius, 0, 0, 1)), int(kQelSpotLongAxis));
    EXPECT_EQ(IDAt(float4(0, radius, 0, 1)), int(kQelSpotShortAxis));
}

TEST_F(LightOutline, ShowsWhereAPointLightEnds) {
    QelLight light = MakeStageLight(kQelLightPoint, {30, 0, 50}, {30, 0, 0});
    light.attenuationOn = 1;
    DrawPicture(Outline(light));
    Save("outline_point");
    DrawKeys(Outline(light));
    EXPECT_EQ(IDAt(float4(30, 0, 0, 1)), int(kQelPointCentre));
    EXPECT_EQ(controls.Array().count, 3u);
}

} // namespace
