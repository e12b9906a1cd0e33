#include "gl/camera/QelDepthInView.h"

#include <algorithm>
#include <cmath>

#include "gl/camera/QelGLCamera.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelSSEBoundingBox.h"
#include "scene/section/QelSlicePolygon.h"

namespace {

bool Contains(const QelBoundingBox9& box, const QelVector3& point) {
    return point.x >= box.xMin && point.x <= box.xMax && point.y >= box.yMin &&
           point.y <= box.yMax && point.z >= box.zMin && point.z <= box.zMax;
}

} // namespace

QelDepthInView::QelDepthInView(const QelGLCamera& camera, float beside)
    : fToEye(camera.GetModelViewMatrix()), fOrthographic(camera.IsOrthographic()), fBeside(beside) {
    constexpr float kWider = 2; // blurred pictures are drawn with a border
    const QelSSEMatrix& projection = camera.GetProjectionMatrix();
    fWidth = kWider / std::fabs(projection[0]);
    fHeight = kWider / std::fabs(projection[5]);
}

void QelDepthInView::AddBox(const QelBoundingBox9& box, const QelSSEMatrix& toWorld) {
    const QelSSEMatrix toEye = fToEye * toWorld;
    const QelSSEBoundingBox corners(box);
    QelVector3 points[8];
    float nearest = HUGE_VALF, farthest = -HUGE_VALF;
    for (int i = 0; i < 8; ++i) {
        points[i] = ToVector3(toEye * corners.Corner(i));
        nearest = std::min(nearest, -points[i].z);
        farthest = std::max(farthest, -points[i].z);
    }
    fFarthest = std::max(fFarthest, farthest);
    if (fOrthographic) fNearest = std::min(fNearest, nearest);
    if (nearest >= fNearest || farthest <= 0) return;

    const auto toBox = nearest > 0 ? std::nullopt : AffineInverse(toEye);
    if (toBox && Contains(box, ToVector3(toBox->columns[3]))) {
        fNearest = 0;
        return;
    }
    for (int axis = 0; axis < 3; ++axis) {
        const int across = 1 << (axis + 1) % 3, up = 1 << (axis + 2) % 3;
        for (const int side : {0, 1 << axis})
            AddInEyeSpace({points[side], points[side | across], points[side | across | up],
                           points[side | up]});
    }
}

void QelDepthInView::AddSheet(const std::array<QelVector3, 4>& corners) {
    Quad points;
    std::ranges::transform(corners, points.begin(), [this](const QelVector3& corner) {
        return TransformPoint(fToEye, corner);
    });
    AddInEyeSpace(points);
}

void QelDepthInView::AddInEyeSpace(const Quad& corners) {
    QelSlicePolygon seen;
    for (const QelVector3& corner : corners)
        seen.Add(corner);
    if (!fOrthographic)
        for (const float4& side :
             {float4(0, 0, -1, 0), float4(1, 0, -fWidth, fBeside), float4(-1, 0, -fWidth, fBeside),
              float4(0, 1, -fHeight, 0), float4(0, -1, -fHeight, 0)})
            seen = QelClipToPlane(seen, side);
    for (const QelVector3& point : seen.Points()) {
        fNearest = std::min(fNearest, -point.z);
        fFarthest = std::max(fFarthest, -point.z);
    }
}

void QelDepthInView::AddGround(const float4& point, const float4& up) {
    if (fOrthographic) return; // it has no nearest point
    float4 towardsEye = fToEye * up;
    float height = -Dot3(towardsEye, fToEye * point);
    if (height < 0) { // seen from below
        towardsEye = -towardsEye;
        height = -height;
    }
    height = std::max(height - fBeside * std::fabs(towardsEye.x), 0.0f);
    // The steepest line of sight is in a corner of the view.
    const float slope =
        towardsEye.z + fWidth * std::fabs(towardsEye.x) + fHeight * std::fabs(towardsEye.y);
    if (slope > 0) fNearest = std::min(fNearest, height / slope);
}
