#include "scene/displaylist/QelDLSceneBounds.h"

#include <algorithm>

#include "base/QelAssert.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshBounds.h"

namespace {

QelBoundingBox9 MeasureNode(const QelMesh& mesh, const QelDLNode& node,
                            const QelSSEMatrix& transform) {
    return QelMeshMeasure(mesh, transform * node.matrix, node.boneInformation);
}

} // namespace

void QelDLComputeSceneBoundingBox(QelDLNode* start, QelScene* scene) {
    QelBoundingBox9 box = kQelEmptyBox;
    bool hasMeshes = false;
    for (const QelDLNode* node : QelDLWalk(start)) {
        QelMesh* mesh = QelDLMeshOf(*node);
        if (!mesh) continue;
        QelMeshComputeBoundingBox(mesh, &node->matrix, node->boneInformation);
        if (mesh->meshKind == kQelMeshGroundPlane || QelMeshGetPositions(*mesh).empty()) continue;
        box = Union(box, mesh->bbox);
        hasMeshes = true;
    }
    if (!hasMeshes) return;
    constexpr float kFar = kQelEmptyBox.xMin;
    const bool isMeasured = std::max({box.xMin, box.yMin, box.zMin}) < kFar &&
                            std::min({box.xMax, box.yMax, box.zMax}) > -kFar;
    QEL_ASSERT(isMeasured, "Scene global bbox not generated properly!");
    scene->globalBoundingBox = box;
}

QelBoundingBox9 QelDLComputeWorldBoundingBox(QelDLNode* start, const QelMatrix& transform) {
    QelBoundingBox9 box = kQelEmptyBox;
    for (const QelDLNode* node : QelDLWalk(start)) {
        const QelMesh* mesh = QelDLModelOf(*node);
        if (mesh) box = Union(box, MeasureNode(*mesh, *node, transform));
    }
    QEL_ASSERT(!IsBad(box), "Bad World-Space BBOX Calculated");
    return box;
}

std::optional<QelSSEBoundingBox> QelDLComputeNodesBoundingBox(std::span<QelDLNode* const> nodes,
                                                              const QelMatrix& transform) {
    const bool hasGroup = !nodes.empty() && nodes[0] && nodes[0]->nodetype == QelDLGroupNode;
    QEL_ASSERT(hasGroup, "Passed node is not a group Node!");
    if (!hasGroup) return std::nullopt;
    QelSSEBoundingBox around;
    for (const QelDLNode* node : nodes.subspan(1)) {
        const QelMesh* mesh = node ? QelDLModelOf(*node) : nullptr;
        if (!mesh) continue;
        const QelBoundingBox9 box = MeasureNode(*mesh, *node, transform);
        around.ExtendByPoint(float4(box.xMin, box.yMin, box.zMin, 1));
        around.ExtendByPoint(float4(box.xMax, box.yMax, box.zMax, 1));
    }
    return around.IsValid() ? around : QelSSEBoundingBox(QelBoundingBox9{});
}
