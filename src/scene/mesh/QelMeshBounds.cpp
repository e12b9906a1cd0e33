#include "scene/mesh/QelMeshBounds.h"

#include <cmath>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/skin/QelDLSkinning.h"
#include "scene/skin/QelPositionBox.h"

namespace {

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
    QelPositionBox box;
    for (const QelVector3& position : positions)
        box.Extend(TransformPoint(matrix, position));
    return box.Get();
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
    for (const QelMesh* mesh = firstMesh; mesh; mesh = mesh->next) {
        if (CountFlatAxes(mesh->bbox) == 3) continue; // empty or damaged: it isn't anywhere
        const QelVector3 meshCenter = {mesh->bbox.xCentre, mesh->bbox.yCentre, mesh->bbox.zCentre};
        QEL_ASSERT(!QEL_BAD_FLOAT(meshCenter[0]), "The mesh's centre isn't finite");
        QEL_ASSERT(!QEL_BAD_FLOAT(meshCenter[1]), "The mesh's centre isn't finite");
        QEL_ASSERT(!QEL_BAD_FLOAT(meshCenter[2]), "The mesh's centre isn't finite");
        sum += TransformPoint(matrix, meshCenter);
        ++meshes;
    }
    return meshes ? sum / float(meshes) : TransformPoint(matrix, sum);
}
