#include "gl/camera/QelGLGroundPlaneSlice.h"

#include <GL/gl.h>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelPlane.h"
#include "math/views/QelViewMatrices.h"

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

std::optional<QelGLSliceReflection> QelGLComputeReflectionSliceProjection(
    const QelGLCamera& camera, const float4& plane, const QelGLGroundPlaneSlice& slice) {
    constexpr float kFarOverNear = 1024;
    const auto modelView =
        QelComputeReflectedCameraModelviewMatrix(camera.GetModelViewMatrix(), plane);
    if (!modelView || !IsFinite(*modelView)) {
        QelLogPrint(
            "BAD reflectedCameraModelviewMatrix , "
            "Bad result of QelComputeReflectedCameraModelviewMatrix()!\n");
        return std::nullopt;
    }

    // The eye looks along the plane's normal, so all corners are equally far from it.
    std::vector<float4> corners;
    float4 low(INFINITY), high(-INFINITY);
    for (const float4& corner : slice.corners) {
        corners.push_back(TransformPoint(*modelView, corner));
        low = Min(low, corners.back());
        high = Max(high, corners.back());
    }
    if (!(low.x < high.x && low.y < high.y)) {
        QelLogPrint("BAD FRUSTUM INCOMING!\n");
        return std::nullopt;
    }
    const float distance = -high.z;
    const auto projection =
        PerspectiveProjection({low.x, high.x, low.y, high.y, distance, kFarOverNear * distance});
    if (!projection) return std::nullopt;

    QelGLSliceReflection reflection = {*projection, *modelView, {}};
    for (const float4& corner : corners)
        reflection.corners.push_back(
            {(corner.x - low.x) / (high.x - low.x), (corner.y - low.y) / (high.y - low.y)});
    return reflection;
}
