#include "scene/contents/QelSceneBounds.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/contents/QelSceneNodes.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshBounds.h"

namespace {

// The distance to the farthest corner of the ground, which extends far beyond the box.
float DistanceToGroundCorners(const QelVector3& centre, const QelBoundingBox9& box,
                              uint32_t upAxis) {
    constexpr float kReach = 6;
    const auto farther = [](float from, float minimum, float maximum) {
        const float margin = kReach * (maximum - minimum);
        return std::max(std::fabs(minimum - margin - from), std::fabs(maximum + margin - from));
    };
    const float x = farther(centre.x, box.xMin, box.xMax);
    if (upAxis == kQelZUp)
        return Length(QelVector3{x, farther(centre.y, box.yMin, box.yMax), box.zMin - centre.z});
    return Length(QelVector3{x, box.yMin - centre.y, farther(centre.z, box.zMin, box.zMax)});
}

void ReportIfBad(float value, const char* line) {
    if (!std::isfinite(value)) QelLogPrint("%s", line);
}

// A nearer plane would leave the depth buffer too little precision.
float NearestPlane(float farPlane) { return farPlane / 16000; }

} // namespace

bool QelSceneComputeBoundingBox(QelScene* scene) try {
    const QelSceneNodes nodes(scene->animationList);
    QelBoundingBox9 box = kQelEmptyBox;
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        QelAnimation* node = nodes.Find(mesh->name);
        if (node && node->pivot == QelVector3{0, 0, 0}) node->hasPivot = 0;
        const QelMatrix place = nodes.PlaceOf(*mesh);
        QelMeshComputeBoundingBox(mesh, &place);
        if (mesh->meshKind == kQelMeshGroundPlane || QelMeshGetPositions(*mesh).empty()) continue;
        box = Union(box, mesh->bbox);
    }
    scene->globalBoundingBox = box;
    return CountFlatAxes(box) < 2;
} catch (const std::bad_alloc&) {
    QelThrowMemoryError();
}

QelSceneDepth QelSceneComputeNearFarPlanes(const QelScene& scene, const QelMatrix& matrix,
                                           const QelVector3& extent, const QelViewpoint& view,
                                           const QelBoundingBox9* ground) {
    const QelPositionRecord& camera = view.camera;
    const QelVector3 centre = QelMeshListComputeCenter(scene.meshList, matrix);
    if (!IsFinite({camera.x, camera.y, camera.z}) ||
        !IsFinite({camera.xAngle, camera.yAngle, camera.zAngle}))
        QelLogPrint("Bad Camera Position inside near/far plane calculation!!\n");
    if (!IsFinite(centre))
        QelLogPrint("Bad Scene Center Position inside near/far plane calculation!!\n");

    QelSceneDepth depth;
    const QelVector3 difference = centre - QelVector3{camera.x, camera.y, camera.z};
    ReportIfBad(difference.x, "Bad xDiff\n");
    ReportIfBad(difference.y, "Bad yDiff\n");
    ReportIfBad(difference.z, "Bad zDiff\n");
    depth.distance = Length(difference);
    ReportIfBad(depth.distance,
                "Bad Distance To Center value inside near/far plane calculation!\n");
    depth.radius = Length(extent) * 0.5f;
    if (ground)
        depth.radius =
            std::max(depth.radius, DistanceToGroundCorners(centre, *ground, scene.upAxis));

    const float reach = depth.radius * (ground ? 3.2f : 1.6f);
    depth.farPlane = depth.distance + reach;
    depth.nearPlane = depth.distance - reach;
    if (!view.orthographic) depth.nearPlane *= std::cos(QelDegToRad(view.fieldOfView) * 0.5f);
    if (depth.farPlane <= 0) depth.farPlane = 1024;
    if (!view.orthographic && depth.nearPlane < NearestPlane(depth.farPlane))
        depth.nearPlane = NearestPlane(depth.farPlane);
    QEL_ASSERT(std::isfinite(depth.nearPlane) && std::isfinite(depth.farPlane),
               "Bad Near-Far Plane(s)!");
    return depth;
}
