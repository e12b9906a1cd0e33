#include "scene/displaylist/QelDLRays.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "math/QelSSEVector.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lights/QelLights.h"
#include "scene/mesh/QelMeshQueries.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

// Whether the line passes through the slightly enlarged box.
bool LineMeetsBox(const QelBoundingBox9& box, const float4& origin, const float4& direction) {
    const float low[3] = {box.xMin, box.yMin, box.zMin};
    const float high[3] = {box.xMax, box.yMax, box.zMax};
    const float margin = 1e-4f * std::max({high[0] - low[0], high[1] - low[1], high[2] - low[2]});
    float enter = -std::numeric_limits<float>::infinity();
    float leave = std::numeric_limits<float>::infinity();
    for (int axis = 0; axis < 3; ++axis) {
        const float toLow = low[axis] - margin - origin[axis];
        const float toHigh = high[axis] + margin - origin[axis];
        if (direction[axis] == 0) {
            if (toLow > 0 || toHigh < 0) return false;
            continue;
        }
        const float a = toLow / direction[axis];
        const float b = toHigh / direction[axis];
        enter = std::max(enter, std::min(a, b));
        leave = std::min(leave, std::max(a, b));
    }
    return enter <= leave;
}

// A box test is almost free, while a mesh takes time for each triangle. Boxes that were never
// measured, or don't apply to the pose, rule nothing out.
bool MayBeHit(const QelMesh& mesh, const QelDLNode& node, const float4& origin,
              const float4& direction) {
    const QelBoundingBox9& box = mesh.untransformedBBox;
    if (node.boneInformation || CountFlatAxes(box) == 3) return true;
    return LineMeetsBox(TransformBox(node.matrix, box), origin, direction);
}

std::optional<float4> FindNearest(QelDLNode* start, const float4& origin, const float4& direction,
                                  QelRayReach reach) {
    std::optional<float4> nearest;
    for (const QelDLNode* node : QelDLWalk(start)) {
        const QelMesh* mesh = QelDLModelOf(*node);
        if (!mesh || !MayBeHit(*mesh, *node, origin, direction)) continue;
        const QelSkinTransformer skin(mesh, node, 0);
        const auto hit = QelMeshIntersectRayNearest(*mesh, node->matrix, origin, direction,
                                                    skin.IfValid(), reach);
        if (!hit) continue;
        if (!nearest || DistanceSquared(*hit, origin) < DistanceSquared(*nearest, origin))
            nearest = hit;
    }
    return nearest;
}

} // namespace

std::optional<float4> QelDLIntersectRayNearest(QelDLNode* start, const float4& origin,
                                               const float4& direction) {
    return FindNearest(start, origin, direction, QelRayReach::Line);
}

std::optional<float4> QelDLFindOccluder(QelDLNode* start, const float4& point, const float4& origin,
                                        const float4& direction, const QelBoundingBox9& sceneBox) {
    // Objects behind a light cast no shadow.
    const auto hit = FindNearest(start, origin, direction, QelRayReach::Ahead);
    if (!hit) return std::nullopt;
    const float ownSurface = 1e-5f * Length(Extent(sceneBox));
    const bool isApart = std::sqrt(DistanceSquared(*hit, point)) > ownSurface;
    if (!isApart || DistanceSquared(origin, point) <= DistanceSquared(origin, *hit))
        return std::nullopt;
    return hit;
}

bool QelDLIsPointShadowedFromLight(QelDLNode* start, const float4& point, const QelLight& light,
                                   const QelBoundingBox9& sceneBox) {
    const float4 origin = QelLightShadowRayOrigin(light, sceneBox, point);
    return QelDLFindOccluder(start, point, origin, point - origin, sceneBox).has_value();
}

std::vector<QelLight*> QelDLCollectShadowingLights(const QelDisplayList& displayList,
                                                   const float4& point,
                                                   const QelBoundingBox9& sceneBox) {
    std::vector<QelLight*> lights;
    for (const QelDLNode* node : QelDLWalk(displayList.rootNode)) {
        QelLight* light = QelDLLightOf(*node);
        if (!light || light->type == kQelLightImageBased) continue;
        QelLightMoveTo(light, node->matrix);
        if (QelDLIsPointShadowedFromLight(displayList.rootNode, point, *light, sceneBox))
            lights.push_back(light);
    }
    return lights;
}
