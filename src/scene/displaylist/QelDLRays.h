// Intersects rays with a display list, and finds shadows that way. Ground planes aren't hit;
// skinned meshes are hit in their pose.
//
// For clients; nothing in the library calls it.
#pragma once

#include <optional>
#include <vector>

#include "math/float4.h"
#include "records/QelBoundingBox9.h"
#include "records/QelDisplayList.h"
#include "records/QelLight.h"

// The hit nearest to the origin, in either direction along the line.
std::optional<float4> QelDLIntersectRayNearest(QelDLNode* start, const float4& origin,
                                               const float4& direction);

// The hit between the origin and the point. Hits very close to the point, relative to the size of
// the scene, are its own surface.
std::optional<float4> QelDLFindOccluder(QelDLNode* start, const float4& point, const float4& origin,
                                        const float4& direction, const QelBoundingBox9& sceneBox);

bool QelDLIsPointShadowedFromLight(QelDLNode* start, const float4& point, const QelLight& light,
                                   const QelBoundingBox9& sceneBox);

// The lights that don't reach the point. First updates the transform, position and target of every
// light from its node, except image-based ones; no other thread may read the lights meanwhile.
std::vector<QelLight*> QelDLCollectShadowingLights(const QelDisplayList& displayList,
                                                   const float4& point,
                                                   const QelBoundingBox9& sceneBox);
