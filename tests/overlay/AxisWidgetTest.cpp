#include "overlay/widgets/axis/QelAxisWidget.h"

#include "host/controls/WidgetModels.h"
#include "tests/overlay/ControlStage.h"

namespace {

class AxisWidget : public ControlStage {
protected:
    AxisWidget() {
        BuildAxisModel(&model);
        overlay.axisWidgetScale = 1;
        overlay.currentWidgetRenderSettings.axisWidgetScene = model.Scene();
        overlay.currentWidgetRenderSettings.axisWidgetGeometry = model.DisplayList();
        LookFrom({180, 160, 420, 20, 23, 0});
    }

    Draw Widget(QelAxisWidget::Parts parts = {}) const {
        return [this, parts](const QelControlFrame& frame) {
            QelAxisWidget(frame, QelSSEMatrix::Identity(), colors, parts).Draw();
        };
    }

    WidgetModel model;
    const QelAxisWidgetColorTable colors;
};

TEST_F(AxisWidget, KeepsItsSizeOnTheScreen) {
    overlay.axisWidgetScale = 3;
    LookFrom({180, 160, 420, 20, 23, 0});
    DrawPicture(Widget({.lit = 1 << 3}));
    Save("axis");
    DrawKeys(Widget());
    SaveKeys("axis_keys");
    const auto [x, y] = PixelOf(float4(0, 0, 0, 1));
    EXPECT_GE(KeyAt(x, y), 20000u);
    const auto isFree = [&, x = x, y = y](int distance) { return KeyAt(x, y - distance) == 0; };
    EXPECT_FALSE(isFree(165)); // the upper arrow
    LookFrom({360, 320, 840, 20, 23, 0});
    DrawKeys(Widget());
    EXPECT_FALSE(isFree(165)); // from further away, too
    EXPECT_TRUE(isFree(200));
}

} // namespace
