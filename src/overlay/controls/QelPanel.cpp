#include "overlay/controls/QelPanel.h"

#include <GL/gl.h>

#include <cmath>

#include "gl/context/QelGLGuards.h"
#include "gl/draw/QelUnitCircle.h"
#include "math/shapes/QelPlane.h"
#include "overlay/controls/QelModelPicture.h"

namespace {

// To the square from -1 to 1.
QelSSEMatrix ToSquare() {
    constexpr float kScale = 2 / kQelPanelUnits;
    return QelSSEMatrix::Translation(-1, -1, 0) * QelSSEMatrix::Scaling(kScale, kScale, 1);
}

} // namespace

void QelPanel::AddRotator(const QelSSEMatrix& ring, float degrees, float size, float outset,
                          const float4& color) {
    const QelSSEMatrix place = ring * RotationZ(QelDegToRad(degrees)) *
                               QelSSEMatrix::Translation(1, 0, 0) *
                               QelSSEMatrix::Scaling(size, size, 1);
    const float height = std::cos(QelDegToRad(30)) + outset;
    const float half = 0.5f + std::sqrt(3.0f) * outset;
    triangles.AddTriangle(place, float4(-2 * outset, 0, 0, 1), float4(height, -half, 0, 1),
                          float4(height, half, 0, 1), color);
}

void QelPanel::Draw(float lineWidth) const {
    if (!fFrame.IsHitTest()) {
        QelDrawModelPicture(fFrame, fAnchor, fPixels, [&](float finer) {
            glMatrixMode(GL_PROJECTION);
            glLoadMatrixf(QelSSEMatrix::Scaling(1, -1, 1).Data());
            glMatrixMode(GL_MODELVIEW);
            glLoadMatrixf(ToSquare().Data());
            DrawShapes(lineWidth * finer);
        });
        return;
    }
    const auto square = QelGetConstantScreenSizeTransform(fFrame.screen, fAnchor, fPixels);
    if (!square) return;
    const QelGLMatrixGuard matrices;
    glMultMatrixf((*square * ToSquare()).Data());
    DrawShapes(lineWidth);
}

void QelPanel::DrawShapes(float lineWidth) const {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_LINE_BIT);
    glDisable(GL_DEPTH_TEST);
    triangles.Render();
    if (!fFrame.IsHitTest()) glEnable(GL_LINE_SMOOTH);
    glLineWidth(lineWidth);
    lines.Render();
}

QelSSEMatrix QelPanel::ToScreen() const {
    const QelScreen& screen = fFrame.screen;
    const float4 place = screen.Project(fAnchor).value_or(float4(0.0f));
    const QelVector2 middle = screen.PixelOf(place);
    const float unit = fPixels / kQelPanelUnits;
    return QelSSEMatrix::Translation(middle.x - fPixels / 2, middle.y - fPixels / 2, 0) *
           QelSSEMatrix::Scaling(unit, unit, 1);
}

float4 QelPanel::Plane() const { return PlaneAt(fAnchor, fFrame.ImagePlaneNormal()); }
