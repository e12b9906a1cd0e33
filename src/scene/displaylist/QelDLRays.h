// Rays through what a display list shows, and the shadows that follow from them. Ground planes are
// not hit; skinned meshes are hit in their pose.
//
// `context` is the host's and only has to be there: without it nothing is hit.
#pragma once

#include <vector>

#include "math/float4.h"
#include "records/QelBoundingBox9.h"
#include "records/QelDisplayList.h"
#include "records/QelLight.h"

// The hit nearest to the origin, also behind it: the ray counts as a line.
bool QelDLIntersectRayNearest(QelDLNode* start, const void* context, const float4& origin,
                              const float4& direction, float4* hit);

// Whether the ray hits something between the origin and the point. What lies very close to the
// point, measured by the size of the scene, is the point's own surface.
bool QelDLFindOccluder(const float4& point, const float4& origin, const float4& direction,
                       QelDLNode* start, const void* context, float4* hit,
                       const QelBoundingBox9& sceneBox);

bool QelDLIsPointShadowedFromLight(const float4& point, const QelLight& light, QelDLNode* start,
                                   const void* context, float4* hit,
                                   const QelBoundingBox9& sceneBox);

// The lights that don't reach the point. Brings the transform, position and target of every light
// but image-based ones in line with its node; no other thread may read the lights meanwhile.
void QelDLCollectShadowingLights(const float4& point, const QelDisplayList& displayList,
                                 const void* context, const QelBoundingBox9& sceneBox,
                                 std::vector<QelLight*>* lights);
