#include "scene/mesh/QelMeshBounds.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/displaylist/QelDLSkinning.h"
#include "scene/mesh/QelMeshArrays.h"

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

class Bounds {
public:
    // A coordinate that isn't a number doesn't count.
    void Extend(const QelVector3& p) {
        for (int axis = 0; axis < 3; ++axis) {
            if (p[axis] < fMin[axis]) fMin[axis] = p[axis];
            if (p[axis] > fMax[axis]) fMax[axis] = p[axis];
        }
    }

    QelBoundingBox9 ToBBox9() const {
        const auto centre = [&](int axis) { return (fMin[axis] + fMax[axis]) * 0.5f; };
        return {fMin.x, fMax.x, centre(0), fMin.y, fMax.y, centre(1), fMin.z, fMax.z, centre(2)};
    }

    void ReportSuspicious() const {
        constexpr const char* kMessage = "Suspicious bounding box value!...";
        ReportSuspiciousValues(fMin, "[ fabs(meshMin[i])<1.0e+8 ]", kMessage);
        ReportSuspiciousValues(fMax, "[ fabs(meshMax[i])<1.0e+8 ]", kMessage);
    }

private:
    QelVector3 fMin = {kSuspicious, kSuspicious, kSuspicious};
    QelVector3 fMax = {-kSuspicious, -kSuspicious, -kSuspicious};
};

} // namespace

void QelMeshComputeBoundingBox(QelMesh* mesh, const QelMatrix* matrix,
                               const QelDLBoneInformation* pose, QelBoundingBox9* out) {
    if (!mesh) return;
    const std::span<const QelVector3> positions = QelMeshGetPositions(*mesh);
    if (positions.empty()) return;
    if (mesh->numBones > 0 && mesh->vertex && pose && pose->boneMatrices) {
        QelDLComputeSkinnedMeshBoundingBox(mesh, matrix, pose->boneMatrices);
        if (out) *out = mesh->bbox;
        return;
    }

    if (!matrix && mesh->hasObjectMatrix) matrix = &mesh->objectMatrix;
    Bounds raw, inScene;
    for (const QelVector3& position : positions) {
        QelVector3 transformed = position;
        if (matrix) QelMatrixTransformPoint(*matrix, position, &transformed);
        ReportSuspiciousValues(transformed, "[ fabs(transformedVertex[i])<1.0e+8 ]",
                               "Suspicious transformedVertex coord value!...");
        inScene.Extend(transformed);
        raw.Extend(position);
    }
    if (out) {
        *out = inScene.ToBBox9();
        QEL_ASSERT(!QelBoundingBoxIsBad(*out), "Bad  outBBox Bounding Box calculated");
        return;
    }
    inScene.ReportSuspicious();
    mesh->bbox = inScene.ToBBox9();
    mesh->untransformedBBox = raw.ToBBox9();
    QEL_ASSERT(!QelBoundingBoxIsBad(mesh->bbox), "Bad  mesh->bbox Bounding Box calculated");
    QEL_ASSERT(!QelBoundingBoxIsBad(mesh->untransformedBBox),
               "Bad  mesh->untransformedBBox Bounding Box calculated");
}

QelVector3 QelMeshListComputeCenter(const QelMesh* firstMesh, const QelMatrix& matrix) {
    QelVector3 sum = {0, 0, 0};
    int meshes = 0;
    for (const QelMesh* mesh = firstMesh; mesh; mesh = mesh->next, ++meshes) {
        QelVector3 meshCenter = {mesh->bbox.xCentre, mesh->bbox.yCentre, mesh->bbox.zCentre};
        QEL_ASSERT(!QEL_BAD_FLOAT(meshCenter[0]), "Bad bbox center!");
        QEL_ASSERT(!QEL_BAD_FLOAT(meshCenter[1]), "Bad bbox center!");
        QEL_ASSERT(!QEL_BAD_FLOAT(meshCenter[2]), "Bad bbox center!");
        QelTransformPointInPlace(matrix, &meshCenter);
        sum = {sum.x + meshCenter.x, sum.y + meshCenter.y, sum.z + meshCenter.z};
    }
    if (!meshes) return sum;
    return {sum.x / meshes, sum.y / meshes, sum.z / meshes};
}
