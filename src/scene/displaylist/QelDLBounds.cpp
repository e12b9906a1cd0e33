#include "scene/displaylist/QelDLBounds.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrix.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lights/QelLights.h"

namespace {

void Extend(QelSSEBoundingBox* box, const QelBoundingBox9& other, const QelMatrix& matrix) {
    QelVector3 centre;
    QelBoundingBox9 moved;
    QelTransformBoundingBox(&centre, &moved, other, matrix);
    box->ExtendByPoint(float4(moved.xMin, moved.yMin, moved.zMin, 1));
    box->ExtendByPoint(float4(moved.xMax, moved.yMax, moved.zMax, 1));
}

float DistanceSquared(const float4& a, const float4& b) {
    const float4 difference = a - b;
    return Dot3(difference, difference);
}

} // namespace

void QelDLComputeBoundingBox(QelSSEBoundingBox* out, const QelDisplayList* displayList,
                             const QelMatrix& transform, uint32_t mask) {
    if (!displayList || !displayList->rootNode) return;
    out->Reset();
    try {
        for (const QelDLNode* node : QelDLWalk(displayList->rootNode)) {
            const QelMesh* mesh = QelDLModelOf(*node);
            if (!mesh || !(QelDLGetNodeRenderFlags(node) & mask)) continue;
            QelMatrix matrix;
            QelMatrixMultiplyList(&matrix, transform, node->matrix);
            Extend(out, mesh->untransformedBBox, matrix);
        }
    } catch (...) {
        QEL_ASSERT(false, "Display list walk threw! Bad Display List?");
    }
    out->UpdateCorners();
}

void QelDLComputeGroupBoundingBox(QelSSEBoundingBox* out, const std::vector<QelDLNode*>& nodes) {
    const bool hasGroup = !nodes.empty() && nodes[0] && nodes[0]->nodetype == QelDLGroupNode;
    QEL_ASSERT(hasGroup, "Passed node is not a group Node! -Vosk");
    if (!hasGroup) return;
    QelSSEMatrix toGroup;
    const bool isInvertible = QelSSEMatrixInvert(nodes[0]->matrix, &toGroup, 1e-20f);
    QEL_ASSERT(isInvertible, "Cannot invert the group transformation matrix! -Vosk");
    if (!isInvertible) return;

    QelMatrix groupMatrix;
    QelSSEMatrixToMatrix(&groupMatrix, toGroup);
    out->Reset();
    for (size_t i = 1; i < nodes.size(); ++i) {
        const QelMesh* mesh = nodes[i] ? QelDLModelOf(*nodes[i]) : nullptr;
        if (!mesh) continue;
        QelMatrix matrix;
        QelMatrixMultiplyList(&matrix, groupMatrix, nodes[i]->matrix);
        Extend(out, mesh->untransformedBBox, matrix);
    }
    out->UpdateCorners();
    if (!out->IsValid()) out->ResetToOrigin();
}

void QelDLFitLightAttenuation(QelLight* light, const QelDisplayList* displayList,
                              const QelMatrix& transform) {
    if (light->type != kQelLightSpot && light->type != kQelLightPoint) return;
    constexpr uint32_t kAllGeometry =
        QEL_DL_HIDDEN | QEL_DL_CASTS_SHADOWS | QEL_DL_RECEIVES_SHADOWS | QEL_DL_CATCHES_SHADOWS;
    float4 position;
    float4 target;
    QelLightGetWorldPositionAndTarget(&position, &target, *light);
    QelSSEBoundingBox box;
    QelDLComputeBoundingBox(&box, displayList, transform, kAllGeometry);
    if (!box.IsValid()) return;

    float nearest = DistanceSquared(position, box.centre);
    float farthest = nearest;
    for (const float4& corner : box.corners) {
        const float distance = DistanceSquared(position, corner);
        nearest = std::min(nearest, distance);
        farthest = std::max(farthest, distance);
    }
    light->attenuationInner = std::sqrt(nearest);
    light->attenuationOuter = std::sqrt(farthest);
}
