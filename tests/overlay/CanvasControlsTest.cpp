#include "overlay/controls/QelCanvasControls.h"

#include <gtest/gtest.h>

#include "overlay/controls/QelAngleRange.h"
#include "overlay/controls/QelAxisHandles.h"
#include "overlay/controls/QelControlFrame.h"

namespace {

TEST(CanvasControls, KeepsRecordsWhileItGrows) {
    QelOverlayProjectionState view = {};
    view.hoveredControlKey = 7;
    QelCanvasControls controls;
    const QelCanvasControlArray& array = controls.Array();
    controls.Begin(view);
    for (uint32_t i = 0; i < 100; ++i)
        controls.Add({.id = kQelCageFace, .key = i, .plane = float4(0, 0, 1, float(i))});
    ASSERT_EQ(array.count, 100u);
    for (uint32_t i = 0; i < 100; ++i) {
        EXPECT_EQ(array.records[i].colorKey, i);
        EXPECT_EQ(array.records[i].interactionPlane.w, float(i));
        EXPECT_EQ(array.records[i].projection->hoveredControlKey, 7u);
        EXPECT_EQ(array.records[i].projection->controls, nullptr);
    }
    controls.Begin(view);
    EXPECT_EQ(array.count, 0u);
}

TEST(CanvasControls, CarriesWhatADragNeeds) {
    QelLight light = {}, next = {};
    light.next = &next;
    light.intensity = 3;
    QelCanvasControls controls;
    controls.Begin({});
    controls.Add({.id = kQelLightIcon,
                  .values = float4(1, 2, 3, 0),
                  .partIndex = 4,
                  .pivot = QelCanvasControl::Pivot{float4(5, 6, 7, 1), float4(0, 1, 0, 0)},
                  .light = &light});
    const QelCanvasControlRecord& record = controls.Array().records[0];
    EXPECT_EQ(record.valuesSet, 1);
    EXPECT_EQ(record.values.z, 3);
    EXPECT_EQ(record.partIndex, 4u);
    EXPECT_EQ(record.pivotPoint.y, 6);
    EXPECT_EQ(record.pivotAxis.y, 1);
    EXPECT_EQ(record.clockPivotSet, 0);
    EXPECT_EQ(record.light.intensity, 3);
    EXPECT_EQ(record.light.next, nullptr);
}

TEST(CanvasControls, KeysSurviveOpenGL) {
    for (uint32_t key = 0; key < 256; ++key) {
        const float4 color = QelKeyColor(key << 16 | (255 - key));
        EXPECT_EQ(std::lround(color.x * 255), long(key));
        EXPECT_EQ(std::lround(color.z * 255), 255 - long(key));
    }
}

TEST(AngleRange, EndsAtHalfATurn) {
    EXPECT_EQ(QelRangeToAngle(-10, 10), -180);
    EXPECT_EQ(QelRangeToAngle(1, 4), 45);
    EXPECT_EQ(QelAngleToRange(45, 4), 1);
}

TEST(AxisHandles, AreFoundByTheirNames) {
    const struct {
        const char* name;
        uint32_t id;
        bool isClone;
    } cases[] = {
        {"qel_widget_uniform_scale", 1, false},
        {"qel_widget_x_translate_tip", 2, false},
        {"qel_widget_z_scale", 10, false},
        {"012 arrow", 12, false},
        {"7ab", 7, false},
        {"005 arrow CLONE", 5, true},
        {"023", 0, false},
        {"029 glass", 29, false},
        {"CLONE", 0, false},
        {"000qel_widget_x_scale", 0, false},
        {"ab", 0, false},
    };
    for (const auto& [name, id, isClone] : cases) {
        EXPECT_EQ(QelGetOnCanvasControlIDFromName(name).id, id) << name;
        EXPECT_EQ(QelGetOnCanvasControlIDFromName(name).isClone, isClone) << name;
    }
}

} // namespace
