#include "scene/displaylist/QelDLRays.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lights/QelLights.h"
#include "scene/mesh/QelMeshQueries.h"
#include "scene/skin/QelSkinTransformerScope.h"

namespace {

constexpr float kNothing = 1e16f; // a squared distance beyond every hit

float DistanceSquared(const float4& a, const float4& b) {
    const float4 difference = a - b;
    return Dot4(difference, difference);
}

// Whether the line passes through the box, which is taken a little larger.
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

// Testing a mesh takes time for each of its triangles, its box next to none. A box that was never
// measured, or that doesn't hold for the pose, tells nothing.
bool MayBeHit(const QelMesh& mesh, const QelDLNode& node, const float4& origin,
              const float4& direction) {
    const QelBoundingBox9& box = mesh.untransformedBBox;
    if (node.boneInformation || QelBoundingBoxCountFlatAxes(box) == 3) return true;
    QelVector3 centre;
    QelBoundingBox9 placed;
    QelTransformBoundingBox(&centre, &placed, box, node.matrix);
    return LineMeetsBox(placed, origin, direction);
}

// What lies behind a light throws no shadow: only hits in the ray's direction count.
bool IntersectAhead(const QelMesh& mesh, const QelMatrix& matrix, const float4& origin,
                    const float4& direction, float4* hit) {
    float nearest = kNothing;
    for (int32_t triangle = 0; triangle < mesh.triangles; ++triangle) {
        float4 candidate;
        if (!QelMeshIntersectRayTriangle(mesh, triangle, matrix, origin, direction, &candidate) ||
            Dot3(candidate - origin, direction) <= 0)
            continue;
        const float distance = DistanceSquared(candidate, origin);
        if (distance >= nearest) continue;
        nearest = distance;
        *hit = candidate;
    }
    return nearest < kNothing;
}

using IntersectMesh = decltype(&QelMeshIntersectRayNearest);

bool FindNearest(QelDLNode* start, IntersectMesh intersect, const float4& origin,
                 const float4& direction, float4* hit) {
    constexpr float kFarthest = 1e15f;
    float nearest = kNothing;
    for (const QelDLNode* node : QelDLWalk(start)) {
        const QelMesh* mesh = QelDLModelOf(*node);
        if (!mesh || !MayBeHit(*mesh, *node, origin, direction)) continue;
        const QelSkinTransformerScope skinning(mesh, node, 0, true);
        float4 candidate;
        if (!intersect(*mesh, node->matrix, origin, direction, &candidate)) continue;
        const float distance = DistanceSquared(candidate, origin);
        if (distance < nearest) {
            nearest = distance;
            *hit = candidate;
        }
    }
    return nearest < kFarthest;
}

} // namespace

bool QelDLIntersectRayNearest(QelDLNode* start, const void* context, const float4& origin,
                              const float4& direction, float4* hit) {
    return start && context &&
           FindNearest(start, QelMeshIntersectRayNearest, origin, direction, hit);
}

bool QelDLFindOccluder(const float4& point, const float4& origin, const float4& direction,
                       QelDLNode* start, const void* context, float4* hit,
                       const QelBoundingBox9& sceneBox) {
    float4 nearest;
    if (!start || !context || !FindNearest(start, IntersectAhead, origin, direction, &nearest))
        return false;
    const float ownSurface = 1e-5f * QelVectorLength(QelBoundingBox9Extent(sceneBox));
    const bool isApart = std::sqrt(DistanceSquared(nearest, point)) > ownSurface;
    if (!isApart || DistanceSquared(origin, point) <= DistanceSquared(origin, nearest))
        return false;
    *hit = nearest;
    return true;
}

bool QelDLIsPointShadowedFromLight(const float4& point, const QelLight& light, QelDLNode* start,
                                   const void* context, float4* hit,
                                   const QelBoundingBox9& sceneBox) {
    float4 origin;
    QelLightShadowRayOrigin(&origin, light, sceneBox, &point);
    return QelDLFindOccluder(point, origin, point - origin, start, context, hit, sceneBox);
}

void QelDLCollectShadowingLights(const float4& point, const QelDisplayList& displayList,
                                 const void* context, const QelBoundingBox9& sceneBox,
                                 std::vector<QelLight*>* lights) {
    lights->clear();
    for (const QelDLNode* node : QelDLWalk(displayList.rootNode)) {
        QelLight* light = QelDLLightOf(*node);
        if (!light || light->type == kQelLightImageBased) continue;
        light->transform = node->matrix;
        const QelLight placed = *light;
        QelLightCopyWithWorldPosition(light, &placed);
        float4 hit;
        if (QelDLIsPointShadowedFromLight(point, *light, displayList.rootNode, context, &hit,
                                          sceneBox))
            lights->push_back(light);
    }
}
