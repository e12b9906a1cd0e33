#include "overlay/widgets/meshes/QelPathOutlines.h"

#include <GL/gl.h>

#include <algorithm>
#include <span>

#include "base/QelMemory.h"
#include "gl/context/QelGLGuards.h"
#include "records/controls/QelPathOverlay.h"

namespace {

constexpr GLushort kDots = 0x5555, kDashes = 0x7777;

template <typename T>
std::span<T> Array(T* first, int64_t count) {
    return first && count > 0 ? std::span<T>(first, size_t(count)) : std::span<T>();
}

bool IsSelected(const QelOverlayState& overlay, const QelPathOverlay& object, uint32_t path) {
    return std::ranges::any_of(Array(overlay.selectedPaths, overlay.selectedPathCount),
                               [&](const QelSelectedPath& selected) {
                                   return selected.overlay == &object && selected.path == path;
                               });
}

void DrawPath(const QelOutlinePath& path) {
    const auto points = Array(path.points, int64_t(path.pointCount));
    if (points.size() < 2) return;
    glBegin(path.closed ? GL_LINE_LOOP : GL_LINE_STRIP);
    for (const QelVector3& point : points)
        glVertex3fv(&point.x);
    glEnd();
}

void DrawObject(const QelControlFrame& frame, const QelPathOverlay& object) {
    const QelWidgetRenderSettings& settings = frame.overlay.currentWidgetRenderSettings;
    glMultMatrixf(object.matrix.m);
    uint32_t index = 0;
    for (const QelOutlinePath& path : Array(object.paths, int64_t(object.pathCount))) {
        const bool selected = IsSelected(frame.overlay, object, index);
        const bool lit = selected || int64_t(index) == frame.overlay.hoveredPathIndex;
        glColor3fv(lit ? &settings.selectedPathColor.x : &settings.pathColor.x);
        glLineStipple(lit ? 2 : 1, selected ? kDashes : kDots);
        glLineWidth(frame.Pixels(lit ? 1.5f : 1));
        DrawPath(path);
        ++index;
    }
}

} // namespace

void QelDrawPathOutlines(const QelControlFrame& frame) {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_LINE_BIT | GL_CURRENT_BIT);
    glEnable(GL_LINE_STIPPLE);
    glEnable(GL_LINE_SMOOTH);
    for (const QelPathOverlay* object :
         Array(frame.overlay.pathOverlays, frame.overlay.pathOverlayCount)) {
        if (!object) continue;
        const QelGLMatrixGuard matrices;
        DrawObject(frame, *object);
    }
}

void QelReleasePaths(QelPathOverlay* object) {
    const auto free = [](const void* block) { QelMemoryFree(const_cast<void*>(block)); };
    for (const QelOutlinePath& path :
         Array(object->paths, int64_t(object->pathBytes / sizeof(QelOutlinePath))))
        free(path.points);
    free(object->paths);
    object->pathCount = object->pathBytes = 0;
    object->paths = nullptr;
}
