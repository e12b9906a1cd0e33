#include "scene/mesh/QelMeshBounds.h"

#include <cmath>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/skin/QelDLSkinning.h"

namespace {

// Coordinates from here on are damage, not geometry.
constexpr float kSuspicious = 1e8f;

// One report for each axis.
void ReportSuspiciousValues(const QelVector3& values, const char* expression, const char* message) {
    for (int axis = 0; axis < 3; ++axis) {
        if (!(std::fabs(values[axis]) < kSuspicious))
            QelAssertFailed(QEL_SOURCE_POSITION, expression, message);
    }
}

// A coordinate that is NaN doesn't count.
QelBoundingBox9 MeasurePositions(std::span<const QelVector3> positions, const QelMatrix& matrix) {
    QelVector3 min = {kSuspicious, kSuspicious, kSuspicious}, max = -min;
    for (const QelVector3& position : positions) {
        const QelVector3 p = TransformPoint(matrix, position);
        ReportSuspiciousValues(p, "[ fabs(transformedVertex[i])<1.0e+8 ]",
                               "Suspicious transformedVertex coord value!...");
        for (int axis = 0; axis < 3; ++axis) {
            if (p[axis] < min[axis]) min[axis] = p[axis];
            if (p[axis] > max[axis]) max[axis] = p[axis];
        }
    }
    constexpr const char* kMessage = "Suspicious bounding box value!...";
    ReportSuspiciousValues(min, "[ fabs(meshMin[i])<1.0e+8 ]", kMessage);
    ReportSuspiciousValues(max, "[ fabs(meshMax[i])<1.0e+8 ]", kMessage);
    const QelVector3 centre = (min + max) * 0.5f;
    return {min.x, max.x, centre.x, min.y, max.y, centre.y, min.z, max.z, centre.z};
}

bool IsPosed(const QelMesh& mesh, const QelDLBoneInformation* pose) {
    return mesh.numBones > 0 && mesh.vertex && pose && pose->boneMatrices;
}

} // namespace

QelBoundingBox9 QelMeshMeasure(const QelMesh& mesh, const QelMatrix& matrix,
                               const QelDLBoneInformation* pose) {
    const std::span<const QelVector3> positions = QelMeshGetPositions(mesh);
    if (positions.empty()) return kQelEmptyBox;
    if (IsPosed(mesh, pose))
        return QelDLComputeSkinnedMeshBoundingBox(mesh, matrix, pose->boneMatrices);
    const QelBoundingBox9 box = MeasurePositions(positions, matrix);
    QEL_ASSERT(!IsBad(box), "Bad  outBBox Bounding Box calculated");
    return box;
}

void QelMeshComputeBoundingBox(QelMesh* mesh, const QelMatrix* matrix,
                               const QelDLBoneInformation* pose) {
    if (!mesh || QelMeshGetPositions(*mesh).empty()) return;
    const QelMatrix& own = mesh->hasObjectMatrix ? mesh->objectMatrix : kQelIdentity;
    mesh->bbox = QelMeshMeasure(*mesh, matrix ? *matrix : own, pose);
    if (!IsPosed(*mesh, pose)) mesh->untransformedBBox = QelMeshMeasure(*mesh, kQelIdentity);
}

QelVector3 QelMeshListComputeCenter(const QelMesh* firstMesh, const QelMatrix& matrix) {
    QelVector3 sum = {0, 0, 0};
    int meshes = 0;
    for (const QelMesh* mesh = firstMesh; mesh; mesh = mesh->next, ++meshes) {
        const QelVector3 meshCenter = {mesh->bbox.xCentre, mesh->bbox.yCentre, mesh->bbox.zCentre};
        QEL_ASSERT(!QEL_BAD_FLOAT(meshCenter[0]), "Bad bbox center!");
        QEL_ASSERT(!QEL_BAD_FLOAT(meshCenter[1]), "Bad bbox center!");
        QEL_ASSERT(!QEL_BAD_FLOAT(meshCenter[2]), "Bad bbox center!");
        sum += TransformPoint(matrix, meshCenter);
    }
    return meshes ? sum / float(meshes) : sum;
}
