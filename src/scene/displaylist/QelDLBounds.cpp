#include "scene/displaylist/QelDLBounds.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "math/QelSSEVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lights/QelLights.h"

namespace {

void Extend(QelSSEBoundingBox* box, const QelBoundingBox9& other, const QelSSEMatrix& matrix) {
    const QelBoundingBox9 moved = TransformBox(matrix, other);
    box->ExtendByPoint(float4(moved.xMin, moved.yMin, moved.zMin, 1));
    box->ExtendByPoint(float4(moved.xMax, moved.yMax, moved.zMax, 1));
}

} // namespace

QelSSEBoundingBox QelDLComputeBoundingBox(const QelDisplayList* displayList,
                                          const QelMatrix& transform, uint32_t mask) {
    QelSSEBoundingBox box;
    for (const QelDLNode* node : QelDLWalk(displayList ? displayList->rootNode : nullptr)) {
        const QelMesh* mesh = QelDLModelOf(*node);
        if (!mesh || !(QelDLGetNodeRenderFlags(node) & mask)) continue;
        Extend(&box, mesh->untransformedBBox, QelSSEMatrix(transform) * node->matrix);
    }
    return box;
}

std::optional<QelSSEBoundingBox> QelDLComputeGroupBoundingBox(std::span<QelDLNode* const> nodes) {
    const bool hasGroup = !nodes.empty() && nodes[0] && nodes[0]->nodetype == QelDLGroupNode;
    QEL_ASSERT(hasGroup, "Passed node is not a group Node!");
    if (!hasGroup) return std::nullopt;
    const auto toGroup = Inverse(nodes[0]->matrix);
    QEL_ASSERT(toGroup, "Cannot invert the group transformation matrix!");
    if (!toGroup) return std::nullopt;

    QelSSEBoundingBox box;
    for (const QelDLNode* node : nodes.subspan(1)) {
        const QelMesh* mesh = node ? QelDLModelOf(*node) : nullptr;
        if (mesh) Extend(&box, mesh->untransformedBBox, *toGroup * node->matrix);
    }
    return box.IsValid() ? box : QelSSEBoundingBox(QelBoundingBox9{});
}

void QelDLFitLightAttenuation(QelLight* light, const QelDisplayList* displayList,
                              const QelMatrix& transform) {
    if (light->type != kQelLightSpot && light->type != kQelLightPoint) return;
    constexpr uint32_t kAllGeometry =
        QEL_DL_HIDDEN | QEL_DL_CASTS_SHADOWS | QEL_DL_RECEIVES_SHADOWS | QEL_DL_CATCHES_SHADOWS;
    const float4 position = QelLightGetWorldPositionAndTarget(*light).position;
    const QelSSEBoundingBox box = QelDLComputeBoundingBox(displayList, transform, kAllGeometry);
    if (!box.IsValid()) return;

    float nearest = DistanceSquared(position, box.Centre());
    float farthest = nearest;
    for (int corner = 0; corner < 8; ++corner) {
        const float distance = DistanceSquared(position, box.Corner(corner));
        nearest = std::min(nearest, distance);
        farthest = std::max(farthest, distance);
    }
    light->attenuationInner = std::sqrt(nearest);
    light->attenuationOuter = std::sqrt(farthest);
}
