/*
 * Measures the meshes of a scene and works out from its size where a camera's clip planes go.
 * Measuring goes mesh by mesh, with the host's pivot applied, and joins the boxes into the scene's
 * own, leaving ground planes out. The depth calculation starts from the distance between the
 * camera and the centre of the meshes, puts a radius around that centre and takes the planes from
 * both. It gets its boxes as parameters, so they have to be measured before.
 */
#include "scene/operations/QelSceneBounds.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/lists/QelRecordList.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshBounds.h"

namespace {

bool IsFinite(const QelVector3& v) {
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

// The distance to the farthest corner of the ground, which reaches far beyond the box.
float DistanceToGroundCorners(const QelVector3& centre, const QelBoundingBox9& box,
                              uint32_t upAxis) {
    // The ground sticks out by six extents on either side. For a box from 0 to 10 and a centre at
    // 5 it runs from -60 to 70, and the farther end is 65 away.
    constexpr float kReach = 6;
    const auto farther = [](float from, float minimum, float maximum) {
        const float margin = kReach * (maximum - minimum);
        return std::max(std::fabs(minimum - margin - from), std::fabs(maximum + margin - from));
    };
    const float x = farther(centre.x, box.xMin, box.xMax);
    // Along the up axis the lower face of the box counts alone, as the ground has no height. The
    // sign of that difference vanishes in the length.
    if (upAxis == kQelZUp)
        return QelVectorLength({x, farther(centre.y, box.yMin, box.yMax), box.zMin - centre.z});
    return QelVectorLength({x, box.yMin - centre.y, farther(centre.z, box.zMin, box.zMax)});
}

// The host's pivot moves the mesh before its object matrix does. False without one.
bool PivotMatrix(const QelScene& scene, const QelMesh& mesh, QelMatrix* out) {
    QelAnimation* node = QelFindRecordByName(&scene.animationList, mesh.name);
    if (!node || !node->hasPivot) return false;
    const QelVector3 pivot = node->pivot;
    // A pivot at the origin moves nothing. Dropping the mark changes the animation node although
    // the scene comes in as const; later calls then leave one step earlier.
    if (pivot.x == 0 && pivot.y == 0 && pivot.z == 0) {
        node->hasPivot = 0;
        return false;
    }
    QelMatrixMakeTranslation({-pivot.x, -pivot.y, -pivot.z}, out);
    // `out` is the left factor and the result at once. Swapped factors would apply the pivot after
    // the object matrix.
    if (mesh.hasObjectMatrix) QelMatrixMultiply(*out, mesh.objectMatrix, out);
    return true;
}

} // namespace

void QelSceneComputeBoundingBox(QelErrorCode* error, QelScene* scene) {
    *error = QEL_ERROR_NONE;
    if (!scene) return;
    QelBoundingBox9 box = kQelEmptyBox;
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        QelMatrix matrix;
        const bool hasPivot = PivotMatrix(*scene, *mesh, &matrix);
        // PivotMatrix leaves the matrix unset when it returns false, so it mustn't be passed on
        // then.
        QelMeshComputeBoundingBox(mesh, hasPivot ? &matrix : nullptr);
        // A ground plane has been measured by now, but would make the scene look larger than its
        // contents.
        if (mesh->meshKind == kQelMeshGroundPlane || QelMeshGetPositions(*mesh).empty()) continue;
        QelBoundingBox9Extend(&box, mesh->bbox);
    }
    scene->globalBoundingBox = box;
    // The box is stored even when this reports an error. One flat axis is accepted, as a single
    // sheet has it; a line or a point is not.
    if (QelBoundingBoxCountFlatAxes(box) >= 2) *error = QEL_ERROR_BAD_DATA;
}

void QelSceneComputeNearFarPlanes(const QelMatrix& matrix, const QelScene& scene,
                                  const QelBoundingBox9& sceneBox, float scaleX, float scaleY,
                                  float scaleZ, const QelBoundingBox9& referenceBox,
                                  const QelPositionRecord& camera, bool orthographic,
                                  float fieldOfView, bool withGroundPlane, float* nearPlane,
                                  float* farPlane, float* distance, float* radius) {
    const QelVector3 centre = QelMeshListComputeCenter(scene.meshList, matrix);
    QEL_ASSERT(IsFinite({camera.x, camera.y, camera.z}) &&
                   IsFinite({camera.xAngle, camera.yAngle, camera.zAngle}),
               "Bad Camera Position inside near/far plane calculation!! -Vosk\n");
    QEL_ASSERT(IsFinite(centre),
               "Bad Scene Center Position inside near/far plane calculation!! -Vosk\n");
    const QelVector3 toCentre = {centre.x - camera.x, centre.y - camera.y, centre.z - camera.z};
    QEL_ASSERT(std::isfinite(toCentre.x), "Bad xDiff -Vosk\n");
    QEL_ASSERT(std::isfinite(toCentre.y), "Bad yDiff -Vosk\n");
    QEL_ASSERT(std::isfinite(toCentre.z), "Bad zDiff -Vosk\n");
    *distance = QelVectorLength(toCentre);
    // The square of a float overflows from about 1.8e19, so this can fail for a distance that is
    // finite itself.
    QEL_ASSERT(std::isfinite(*distance * *distance), "Bad distanceSquared -Vosk\n");
    QEL_ASSERT(std::isfinite(*distance),
               "Bad Distance To Center value inside near/far plane calculation! -Vosk\n");

    // Half the diagonal of the scaled box: extents of 3, 4 and 12 give 13 and so a radius of 6.5.
    const QelVector3 extent = QelBoundingBox9Extent(sceneBox);
    *radius = QelVectorLength({extent.x * scaleX, extent.y * scaleY, extent.z * scaleZ}) * 0.5f;
    if (withGroundPlane) {
        *radius = std::max(*radius, DistanceToGroundCorners(centre, referenceBox, scene.upAxis));
    }
    // The factor leaves a margin around the radius. At distance 100 with radius 10 and no ground
    // the reach is 16, which puts the planes at 84 and 116.
    const float reach = *radius * (withGroundPlane ? 3.2f : 1.6f);
    *farPlane = *distance + reach;
    *nearPlane = *distance - reach;
    // Depth counts along the view axis, so a point at the rim of the view lies less deep than its
    // distance. With 60 degrees a near plane at 84 moves to about 73.
    if (!orthographic) *nearPlane *= std::cos(QelDegToRad(fieldOfView) * 0.5f);
    if (*farPlane < 0) *farPlane = 1024;

    // A nearer plane would leave the depth buffer too few steps.
    const float nearest = std::max(0.001f, *farPlane / 16000);
    // With the far plane at 116 the limit is 0.00725. This also catches a camera within the reach,
    // whose near plane came out at or below 0.
    if (!orthographic && *nearPlane < nearest) *nearPlane = nearest;
    QEL_ASSERT(std::isfinite(*nearPlane) && std::isfinite(*farPlane),
               "Bad Near-Far Plane(s)! -Vosk");
}
