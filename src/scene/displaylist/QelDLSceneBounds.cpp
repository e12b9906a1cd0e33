#include "scene/displaylist/QelDLSceneBounds.h"

#include <algorithm>

#include "base/QelAssert.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshBounds.h"

void QelDLComputeSceneBoundingBox(QelDLNode* start, QelScene* scene) {
    QelBoundingBox9 box = kQelEmptyBox;
    bool hasMeshes = false;
    for (const QelDLNode* node : QelDLWalk(start)) {
        QelMesh* mesh = QelDLMeshOf(*node);
        if (!mesh) continue;
        QelMeshComputeBoundingBox(mesh, &node->matrix, node->boneInformation, nullptr);
        if (mesh->meshKind == kQelMeshGroundPlane || QelMeshGetPositions(*mesh).empty()) continue;
        QelBoundingBox9Extend(&box, mesh->bbox);
        hasMeshes = true;
    }
    if (!hasMeshes) return;
    constexpr float kFar = kQelEmptyBox.xMin;
    const bool isMeasured = std::max({box.xMin, box.yMin, box.zMin}) < kFar &&
                            std::min({box.xMax, box.yMax, box.zMax}) > -kFar;
    QEL_ASSERT(isMeasured, "Scene global bbox not generated properly!");
    scene->globalBoundingBox = box;
}

void QelDLComputeWorldBoundingBox(QelDLNode* start, const QelScene* scene,
                                  const QelMatrix& transform, QelBoundingBox9* out) {
    QEL_ASSERT(start && scene, "No Scene/DisplayList");
    if (!start || !scene) return;
    *out = kQelEmptyBox;
    for (const QelDLNode* node : QelDLWalk(start)) {
        QelMesh* mesh = QelDLModelOf(*node);
        if (!mesh) continue;
        QelMatrix matrix;
        QelMatrixMultiply(node->matrix, transform, &matrix);
        QelBoundingBox9 box = kQelEmptyBox;
        QelMeshComputeBoundingBox(mesh, &matrix, node->boneInformation, &box);
        QelBoundingBox9Extend(out, box);
    }
    QEL_ASSERT(!QelBoundingBoxIsBad(*out), "Bad World-Space BBOX Calculated");
}

void QelDLComputeNodesBoundingBox(QelSSEBoundingBox* out, const std::vector<QelDLNode*>& nodes,
                                  const QelSSEMatrix& transform) {
    const bool hasGroup = !nodes.empty() && nodes[0] && nodes[0]->nodetype == QelDLGroupNode;
    QEL_ASSERT(hasGroup, "Passed node is not a group Node! -Vosk");
    if (!hasGroup) return;
    QelMatrix toOutside;
    QelSSEMatrixToMatrix(&toOutside, transform);
    out->Reset();
    for (size_t i = 1; i < nodes.size(); ++i) {
        QelMesh* mesh = nodes[i] ? QelDLModelOf(*nodes[i]) : nullptr;
        if (!mesh) continue;
        QelMatrix matrix;
        QelMatrixMultiplyList(&matrix, toOutside, nodes[i]->matrix);
        QelBoundingBox9 box = kQelEmptyBox;
        QelMeshComputeBoundingBox(mesh, &matrix, nodes[i]->boneInformation, &box);
        out->ExtendByPoint(float4(box.xMin, box.yMin, box.zMin, 1));
        out->ExtendByPoint(float4(box.xMax, box.yMax, box.zMax, 1));
    }
    out->UpdateCorners();
    if (!out->IsValid()) out->ResetToOrigin();
}
