#include "gl/camera/QelGLGroundPlaneSlice.h"

#include <GL/gl.h>

#include "base/QelAssert.h"

QelGLGroundPlaneSlice QelGLComputeGroundPlaneSlice(const QelGLCamera& camera,
                                                   const float4& planePoint,
                                                   const float4& planeNormal, QelViewPart part) {
    constexpr int kMostCorners = 32;
    QEL_ASSERT(std::fabs(planeNormal.w) < 1e-4f, "NOT a Vector!");

    QelGLGroundPlaneSlice slice;
    slice.normal = planeNormal;
    const std::optional<QelFrustum> frustum = camera.BuildFrustum(part);
    if (!frustum) return slice;
    slice.corners.resize(kMostCorners);
    int triangles = 0;
    if (!frustum->SliceWithPlane(planePoint, planeNormal, slice.corners.data(), &triangles,
                                 kMostCorners))
        triangles = 0;
    slice.corners.resize(static_cast<size_t>(triangles) * 3);
    return slice;
}

void QelGLDrawGroundPlaneSlice(const QelGLGroundPlaneSlice& slice) {
    glBegin(GL_TRIANGLES);
    glNormal3fv(&slice.normal.x);
    for (const float4& corner : slice.corners)
        glVertex3fv(&corner.x);
    glEnd();
}
