#include "overlay/widgets/axis/QelAxisView.h"

#include <GL/gl.h>

#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/draw/GLLineCache.h"

namespace {

// What the host wants to see, as bits of axisWidgetVisibilityFlags.
constexpr uint64_t kPlainAxes = 1 << 2 | 1 << 19; // both
constexpr uint64_t kOutlined = 1 << 18;

void DrawPlainAxes() {
    constexpr float kLength = 256;
    GLLineCache axes;
    for (int i = 0; i < 3; ++i) {
        float4 end(0, 0, 0, 1), color(0, 0, 0, 1);
        end[i] = kLength;
        color[i] = 1;
        axes.AddLine(float4(0, 0, 0, 1), end, color);
    }
    glEnable(GL_LINE_SMOOTH);
    glLineWidth(2);
    axes.Render();
}

} // namespace

void QelDrawAxisView(const QelControlFrame& frame, const QelGLCamera& camera,
                     const QelAxisWidgetColorTable& colors) {
    const uint64_t flags = frame.overlay.currentWidgetRenderSettings.axisWidgetVisibilityFlags;
    const QelGLAttributeGuard attributes(GL_ALL_ATTRIB_BITS);
    const QelSSEMatrix toEye = camera.GetModelViewMatrix() * camera.GetObjectTransform();
    glLoadMatrixf(toEye.Data());
    if ((flags & kPlainAxes) == kPlainAxes) return DrawPlainAxes();
    const QelAxisModel model(frame, colors, {}, 0);
    model.Draw(toEye, {.line = 4, .rim = 8});
    if ((flags & kOutlined) && !frame.IsHitTest()) model.DrawOutlines(toEye, 3);
}
