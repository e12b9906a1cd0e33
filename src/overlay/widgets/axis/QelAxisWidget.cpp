#include "overlay/widgets/axis/QelAxisWidget.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "gl/context/QelGLGuards.h"
#include "overlay/controls/QelModelPicture.h"
#include "records/QelScene.h"
#include "records/controls/QelHostOffscreenBuffer.h"

namespace {

constexpr uint32_t kFirstKey = 20000;
constexpr float kSize = 128;       // pixels
constexpr float kTurnWidth = 1.5f; // pixels
constexpr double kNearest = 0.001; // depth: in front of the scene

float ScaleOf(const QelOverlayState& overlay) {
    const float scale = overlay.axisWidgetScale;
    return std::isnan(scale) ? 1 : std::clamp(scale, 0.5f, 3.0f);
}

std::optional<float4> PlaceOf(const QelControlFrame& frame, const float4& anchor) {
    const QelWidgetRenderSettings& settings = frame.overlay.currentWidgetRenderSettings;
    if (!settings.axisWidgetScene || !settings.axisWidgetGeometry) {
        QelLogPrint("ERROR: Axis Widget Geometry not loaded, bailing!..\n");
        return std::nullopt;
    }
    return frame.screen.Project(anchor);
}

// Shows all that the host's model can reach, with a margin.
QelSSEMatrix ToPicture(const QelWidgetRenderSettings& settings) {
    constexpr float kMargin = 0.07f;
    if (!settings.axisWidgetScene) return QelSSEMatrix::Identity();
    const QelBoundingBox9& box = settings.axisWidgetScene->globalBoundingBox;
    const float scale = 1 / std::max((box.xMax - box.xMin) / 2 * (1 + kMargin), 1e-6f);
    return QelSSEMatrix::Scaling(scale, scale, -scale);
}

QelAxisWidget::Parts WithMaskOf(QelAxisWidget::Parts parts, const QelOverlayState& overlay) {
    parts.hidden |= overlay.extraAxisPartMask;
    return parts;
}

} // namespace

QelAxisWidget::QelAxisWidget(const QelControlFrame& frame, const QelSSEMatrix& axes,
                             const QelAxisWidgetColorTable& colors, const Parts& parts)
    : fFrame(frame),
      fModel(frame, colors, WithMaskOf(parts, frame.overlay), kFirstKey),
      fAnchor(axes.columns[3]),
      fPlace(PlaceOf(frame, fAnchor)),
      fToEye(WithoutTranslation(frame.view.modelview) * WithoutTranslation(axes)),
      fToPicture(ToPicture(frame.overlay.currentWidgetRenderSettings)),
      fPixels(frame.Pixels(kSize * ScaleOf(frame.overlay))) {}

void QelAxisWidget::Draw() const {
    if (!fPlace) return;
    if (!fFrame.IsHitTest()) {
        QelDrawModelPicture(fFrame, fAnchor, fPixels, [&](float finer) {
            glMatrixMode(GL_PROJECTION);
            glLoadMatrixf(fToPicture.Data());
            fModel.Draw(fToEye, {fFrame.Pixels(kTurnWidth) * finer});
        });
        return;
    }
    const QelGLMatrixGuard matrices;
    const QelGLAttributeGuard attributes(GL_ALL_ATTRIB_BITS);
    // The first row of pixels is at the bottom.
    const QelSSEMatrix toScreen =
        QelSSEMatrix::Translation(fPlace->x, fPlace->y, 0) *
        QelSSEMatrix::Scaling(fPixels / fFrame.screen.width, -fPixels / fFrame.screen.height, 1);
    glDepthRange(0, kNearest);
    glDepthMask(GL_TRUE);
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixf((toScreen * fToPicture).Data());
    fModel.Draw(fToEye, {fFrame.Pixels(kTurnWidth)});
}

std::optional<QelAxisReport> QelAxisWidget::Report() const {
    if (!fPlace || !fFrame.IsHitTest()) return std::nullopt;
    // The host measures in the pixels of the buffer that it keeps for such models, downwards.
    const QelHostOffscreenBuffer* buffer = QelFindLentBuffer(fFrame);
    const float width = buffer ? static_cast<float>(buffer->width) : fPixels;
    const float height = buffer ? static_cast<float>(buffer->height) : fPixels;
    const QelSSEMatrix downwards = QelSSEMatrix::Scaling(1, -1, 1);
    const QelVector3 position = {(fPlace->x + 1) / 2 * fFrame.screen.width,
                                 (fPlace->y + 1) / 2 * fFrame.screen.height, fPlace->z};
    return QelAxisReport{position, QelMeasureAxes(downwards * fToPicture * fToEye, width, height)};
}
