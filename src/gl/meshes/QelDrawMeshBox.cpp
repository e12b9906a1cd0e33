#include "gl/meshes/QelDrawMeshBox.h"

#include <GL/glew.h>

#include <cmath>

#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMaterialBinder.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/meshes/QelJoinLines.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/QelMesh.h"
#include "scene/section/QelSlicePolygon.h"
#include "scene/settings/QelCrossSection.h"

namespace {

// Bit by bit of its number, a corner has the larger x, y and z.
void EmitCorner(const QelBoundingBox9& box, int corner) {
    glVertex3f(corner & 1 ? box.xMax : box.xMin, corner & 2 ? box.yMax : box.yMin,
               corner & 4 ? box.zMax : box.zMin);
}

} // namespace

void QelDrawMeshBox(const QelPassInput& pass, const QelRenderMode& mode, const QelDrawItem& item,
                    QelMaterialBinder& materials) {
    materials.Begin(item);
    if (!materials.Bind(0)) return;
    const QelBoundingBox9& box = item.mesh->untransformedBBox;
    if (mode.primitive == QelPrimitive::kPoints) return QelDrawBoxCorners(box);
    if (mode.primitive == QelPrimitive::kTriangles) return QelDrawBoxSides(box);
    QelDrawBoxLines(box);
    QelJoinLines([&] { QelDrawBoxCorners(box); });
    if (!pass.view.cut) return;
    // A little inside the half that is drawn, or the cut would take half of the line.
    constexpr float kGap = 1e-4f; // of the box's size
    float4 plane = QelTransformPlane(*pass.view.cut, QelMeshToEye(pass.view, item));
    plane.w -= kGap * Length(Extent(box)) * std::sqrt(Dot3(plane, plane));
    QelDrawBoxCut(box, plane);
}

void QelDrawBoxCorners(const QelBoundingBox9& box) {
    glBegin(GL_POINTS);
    for (int corner = 0; corner < 8; corner++)
        EmitCorner(box, corner);
    glEnd();
}

void QelDrawBoxLines(const QelBoundingBox9& box) {
    glBegin(GL_LINES);
    for (int corner = 0; corner < 8; corner++)
        for (const int axis : {1, 2, 4})
            if (!(corner & axis)) {
                EmitCorner(box, corner);
                EmitCorner(box, corner | axis);
            }
    glEnd();
}

void QelDrawBoxSides(const QelBoundingBox9& box) {
    constexpr struct {
        float normal[3];
        int corners[4]; // counter-clockwise from outside
    } kSides[] = {
        {{-1, 0, 0}, {0, 4, 6, 2}}, {{1, 0, 0}, {1, 3, 7, 5}},  {{0, -1, 0}, {0, 1, 5, 4}},
        {{0, 1, 0}, {2, 6, 7, 3}},  {{0, 0, -1}, {0, 2, 3, 1}}, {{0, 0, 1}, {4, 5, 7, 6}},
    };
    glBegin(GL_QUADS);
    for (const auto& side : kSides) {
        glNormal3fv(side.normal);
        for (const int corner : side.corners)
            EmitCorner(box, corner);
    }
    glEnd();
}

void QelDrawBoxCut(const QelBoundingBox9& box, const float4& plane) {
    const QelSlicePolygon slice = QelSliceBox(box, plane);
    glBegin(GL_LINE_LOOP);
    for (const QelVector3& point : slice.Points())
        glVertex3f(point.x, point.y, point.z);
    glEnd();
}
