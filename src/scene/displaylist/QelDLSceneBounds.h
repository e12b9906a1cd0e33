// Exact boxes, which measure every vertex and follow the pose of skinned meshes. Ground planes
// don't count.
//
// For clients; nothing in the library calls it.
#pragma once

#include <optional>
#include <span>

#include "math/shapes/QelSSEBoundingBox.h"
#include "records/QelDisplayList.h"
#include "records/QelScene.h"

// Measures every mesh into its own boxes, and the scene into its `globalBoundingBox`, which stays
// as it is if there is nothing to measure.
void QelDLComputeSceneBoundingBox(QelDLNode* start, QelScene* scene);

// The same in the space of the transform, without changing scene or meshes.
QelBoundingBox9 QelDLComputeWorldBoundingBox(QelDLNode* start, const QelMatrix& transform);

// The box around the nodes, the first of which must be their group; none otherwise. The origin if
// there is nothing to measure.
std::optional<QelSSEBoundingBox> QelDLComputeNodesBoundingBox(std::span<QelDLNode* const> nodes,
                                                              const QelMatrix& transform);
