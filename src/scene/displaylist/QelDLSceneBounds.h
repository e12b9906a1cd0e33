// Boxes that follow the pose of skinned meshes and measure every vertex. Ground planes don't count.
#pragma once

#include <optional>
#include <span>

#include "math/shapes/QelSSEBoundingBox.h"
#include "records/QelDisplayList.h"
#include "records/QelScene.h"

// Measures every mesh anew into its own boxes, and the scene into its `globalBoundingBox`, which
// stays as it is when there is nothing to measure.
void QelDLComputeSceneBoundingBox(QelDLNode* start, QelScene* scene);

// The same measure in the space of the transform. Scene and meshes stay as they are.
QelBoundingBox9 QelDLComputeWorldBoundingBox(QelDLNode* start, const QelMatrix& transform);

// The box around the nodes, of which the first must be their group: none without it. The origin
// when there is nothing to measure.
std::optional<QelSSEBoundingBox> QelDLComputeNodesBoundingBox(std::span<QelDLNode* const> nodes,
                                                              const QelMatrix& transform);
