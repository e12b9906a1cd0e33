#include "overlay/widgets/meshes/QelDrevaneControlWidget.h"

#include "tests/overlay/ControlStage.h"

namespace {

class DrevaneControl : public ControlStage {
protected:
    Draw Panel() const {
        return [this](const QelControlFrame& frame) {
            QelDrevaneControlWidget(frame, float4(0, 0, 80, 1), panel, style).Draw();
        };
    }

    // The part whose key lies under a place of the panel; -1 without one.
    int PartAt(float x, float y) const {
        const QelSSEMatrix toScreen = controls.Array().records[0].drevane.panelToScreen;
        const float4 pixel = toScreen * float4(x, y, 0, 1);
        const QelCanvasControlRecord* record = ControlAt(int(pixel.x), int(pixel.y));
        return record ? int(record->partIndex) : -1;
    }

    QelDrevaneControlState panel = {};
    DrevaneControlStyleSheet style;
};

TEST_F(DrevaneControl, HasItsHandlesWhereTheyAreSeen) {
    panel.mode = 1;
    panel.twistAngle = 70;
    view.hoveredControlKey = 153;
    DrawPicture(Panel());
    Save("panel_deform");
    DrawKeys(Panel());
    EXPECT_EQ(controls.Array().count, 8u);
    EXPECT_EQ(PartAt(90, 90), 2);  // extrude
    EXPECT_EQ(PartAt(90, 112), 3); // taper
    EXPECT_EQ(PartAt(90, 122), 0); // bend
    EXPECT_EQ(PartAt(133, 90), 1); // twist
    EXPECT_EQ(PartAt(10, 10), -1);

    panel.mode = 2;
    panel.bevelAngle = 45;
    panel.inflateAngle = 30;
    DrawPicture(Panel());
    Save("panel_bevel");
    DrawKeys(Panel());
    EXPECT_EQ(PartAt(32, 90), 5);
    EXPECT_EQ(PartAt(148, 90), 7);
    for (const float y : {84.0f, 90.0f, 96.0f}) { // the arrows' height, and that of the bases
        EXPECT_EQ(PartAt(70, y), 4);
        EXPECT_EQ(PartAt(110, y), 6);
    }
}

// The host may read them before it switches to the other face.
TEST_F(DrevaneControl, DescribesTheRingsOfBothItsFaces) {
    for (const uint32_t mode : {1, 2}) {
        panel.mode = mode;
        DrawKeys(Panel());
        const QelDrevaneInteractionBlock& block = controls.Array().records[0].drevane;
        for (const QelDrevaneRingRecord* ring : {&block.twist, &block.bevel, &block.inflate}) {
            EXPECT_NE(ring->frame.m[0], 0) << mode;
            EXPECT_NE(ring->direction, 0) << mode;
        }
        EXPECT_EQ(block.bevel.maximumAngle - block.bevel.minimumAngle, 180) << mode;
    }
}

// A wash lies behind its handle, and is bright while the pointer is there, unless the style says
// that it always fades.
TEST_F(DrevaneControl, LaysAWashBehindEachHandle) {
    style.wash = {0, 1, 0, 1};
    for (DrevaneControlStyleSheet::Ring* ring : {&style.bevelRing, &style.inflateRing})
        ring->full.usual = ring->full.hovered = {0, 0, 0, 0};
    panel.mode = 2;
    panel.fadeOnHover = 1;
    const auto greenAt = [this](float x, float y) {
        DrawKeys(Panel());
        const QelSSEMatrix toScreen = controls.Array().records[0].drevane.panelToScreen;
        const float4 pixel = toScreen * float4(x, y, 0, 1);
        DrawPicture(Panel());
        const auto [r, g, b] = ColorAt(int(pixel.x), int(pixel.y));
        return g - r;
    };
    const struct {
        uint32_t key;
        float x, y;
    } rings[] = {{155, 45, 60}, {157, 135, 60}};
    for (const auto& [key, x, y] : rings) {
        view.hoveredControlKey = key;
        style.fadeWash = true;
        EXPECT_GT(greenAt(x, y), 150) << key;
        style.fadeWash = false;
        EXPECT_LT(greenAt(x, y), 60) << key;
        style.fadeWash = true;
        view.hoveredControlKey = 154;
        EXPECT_LT(greenAt(x, y), 60) << key;
    }
}

} // namespace
