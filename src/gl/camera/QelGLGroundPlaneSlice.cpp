#include "gl/camera/QelGLGroundPlaneSlice.h"

#include <GL/gl.h>

#include "base/QelAssert.h"
#include "math/shapes/QelPlane.h"

QelGLGroundPlaneSlice QelGLComputeGroundPlaneSlice(const QelGLCamera& camera,
                                                   const float4& planePoint,
                                                   const float4& planeNormal, QelViewPart part) {
    QEL_ASSERT(std::fabs(planeNormal.w) < 1e-4f, "The plane's normal isn't a direction");

    QelGLGroundPlaneSlice slice;
    slice.normal = planeNormal;
    const std::optional<QelFrustum> frustum = camera.BuildFrustum(part);
    if (!frustum) return slice;
    const auto section = frustum->SliceWithPlane(PlaneAt(planePoint, planeNormal));
    if (section) slice.corners = section->triangles;
    return slice;
}

void QelGLDrawGroundPlaneSlice(const QelGLGroundPlaneSlice& slice) {
    glBegin(GL_TRIANGLES);
    glNormal3fv(&slice.normal.x);
    for (const float4& corner : slice.corners)
        glVertex3fv(&corner.x);
    glEnd();
}
