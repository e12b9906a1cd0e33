#include "overlay/widgets/lights/QelLightIntensityRingWidget.h"

#include "gl/draw/QelUnitCircle.h"

namespace {

constexpr uint32_t kPart = 180;
constexpr QelVector3 kMiddle = {kQelPanelUnits / 2, kQelPanelUnits / 2, 0};
constexpr float kTop = -90;   // degrees
constexpr float kReach = 175; // to either side of the top
constexpr int kDegreesPerSegment = 5;

} // namespace

QelLightIntensityRingWidget::QelLightIntensityRingWidget(const QelControlFrame& frame,
                                                         const float4& anchor, float angle,
                                                         const LightIntensityRingStyleSheet& style,
                                                         uint32_t index)
    : fFrame(frame), fPanel(frame, anchor, frame.Pixels(style.size)) {
    const QelControlParts parts(frame, index);
    const auto color = [&parts](const QelColorPair& pair) {
        return parts.Color(kPart, pair.usual, pair.hovered);
    };
    const QelSSEMatrix outer = QelPanel::Placed(kMiddle, style.outerDiameter);
    const QelSSEMatrix inner = QelPanel::Placed(kMiddle, style.innerDiameter);
    const QelSSEMatrix tick = QelPanel::Placed(kMiddle, style.outerDiameter + style.zeroTickLength);
    const float4 meter = color(angle > 0 ? style.positive : style.negative);
    const float rotatorSize = 2 * style.rotatorSize / kQelPanelUnits;

    GLTriangleCache& triangles = fPanel.triangles;
    triangles.AddRingSector(outer, inner, 0, 360, kDegreesPerSegment, color(style.background));
    triangles.AddRingSector(outer, inner, kTop, angle, kDegreesPerSegment, meter);
    fPanel.AddRotator(outer, kTop + angle, rotatorSize, 0.09f, color(style.edge));
    fPanel.AddRotator(outer, kTop + angle, rotatorSize, 0, meter);
    for (const QelSSEMatrix& rim : {outer, inner})
        fPanel.lines.AddCircle(rim, kDegreesPerSegment, color(style.edge));
    const float4 top = QelUnitCirclePoint(QelDegToRad(kTop));
    fPanel.lines.AddLine(inner * top, tick * top, color(style.edge));

    const QelRingInteractionBlock block = {.panelToScreen = fPanel.ToScreen(),
                                           .ring = {.frame = outer,
                                                    .zeroAngle = kTop,
                                                    .direction = 1,
                                                    .limited = 1,
                                                    .pad73 = {},
                                                    .minimumAngle = kTop - kReach,
                                                    .maximumAngle = kTop + kReach}};
    frame.Register({.id = kQelIntensityRing,
                    .key = parts.Key(kPart),
                    .plane = fPanel.Plane(),
                    .ring = &block});
}
