// Boxes that follow the pose of skinned meshes and measure every vertex. Ground planes don't count.
#pragma once

#include <vector>

#include "math/shapes/QelSSEBoundingBox.h"
#include "records/QelDisplayList.h"
#include "records/QelScene.h"

// Measures every mesh anew into its own boxes, and the scene into its `globalBoundingBox`, which
// stays as it is when there is nothing to measure.
void QelDLComputeSceneBoundingBox(QelDLNode* start, QelScene* scene);

// The same measure in the space of the transform. The scene stays as it is, and so do the meshes
// but for the `bbox` of skinned ones.
void QelDLComputeWorldBoundingBox(QelDLNode* start, const QelScene* scene,
                                  const QelMatrix& transform, QelBoundingBox9* out);

// The box around the nodes, of which the first must be their group. The origin when there is
// nothing to measure.
void QelDLComputeNodesBoundingBox(QelSSEBoundingBox* out, const std::vector<QelDLNode*>& nodes,
                                  const QelSSEMatrix& transform);
