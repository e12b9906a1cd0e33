// Rays through what a display list shows, and the shadows that follow from them. Ground planes are
// not hit; skinned meshes are hit in their pose.
#pragma once

#include <optional>
#include <vector>

#include "math/float4.h"
#include "records/QelBoundingBox9.h"
#include "records/QelDisplayList.h"
#include "records/QelLight.h"

// The hit nearest to the origin, also behind it: the ray counts as a line.
std::optional<float4> QelDLIntersectRayNearest(QelDLNode* start, const float4& origin,
                                               const float4& direction);

// What the ray hits between the origin and the point. What lies very close to the point, measured
// by the size of the scene, is the point's own surface.
std::optional<float4> QelDLFindOccluder(QelDLNode* start, const float4& point, const float4& origin,
                                        const float4& direction, const QelBoundingBox9& sceneBox);

bool QelDLIsPointShadowedFromLight(QelDLNode* start, const float4& point, const QelLight& light,
                                   const QelBoundingBox9& sceneBox);

// The lights that don't reach the point. Brings the transform, position and target of every light
// but image-based ones in line with its node; no other thread may read the lights meanwhile.
std::vector<QelLight*> QelDLCollectShadowingLights(const QelDisplayList& displayList,
                                                   const float4& point,
                                                   const QelBoundingBox9& sceneBox);
