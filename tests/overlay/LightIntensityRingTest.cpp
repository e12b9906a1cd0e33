#include "overlay/widgets/lights/QelLightIntensityRingWidget.h"

#include "tests/overlay/ControlStage.h"

namespace {

class LightIntensityRing : public ControlStage {
protected:
    Draw Rings() const {
        return [this](const QelControlFrame& frame) {
            QelLightIntensityRingWidget(frame, float4(-60, 60, 80, 1), 120, style, 0).Draw();
            QelLightIntensityRingWidget(frame, float4(60, 60, 80, 1), -45, style, 1).Draw();
        };
    }

    const LightIntensityRingStyleSheet style;
};

TEST_F(LightIntensityRing, TellsTheHostHowADragTurns) {
    view.hoveredControlKey = 180;
    DrawPicture(Rings());
    Save("rings");
    DrawKeys(Rings());

    // A quarter turn from the top lies to the right.
    const QelCanvasControlRecord& first = controls.Array().records[0];
    const QelRingInteractionBlock& block = first.ring;
    const QelSSEMatrix toScreen =
        QelSSEMatrix(block.panelToScreen) * QelSSEMatrix(block.ring.frame);
    const float4 right = toScreen * float4(0.9f, 0, 0, 1), top = toScreen * float4(0, -0.9f, 0, 1);
    EXPECT_EQ(ControlAt(int(right.x), int(right.y)), &first);
    EXPECT_EQ(ControlAt(int(top.x), int(top.y)), &first);
    EXPECT_LT(top.y, right.y);
}

} // namespace
