// The size of a display list's contents, from the boxes of its meshes. Ground planes don't count.
#pragma once

#include <optional>
#include <span>

#include "math/shapes/QelSSEBoundingBox.h"
#include "records/QelDisplayList.h"
#include "records/QelLight.h"

// The box around all nodes with one of the render flags in `mask`, in the space of the transform;
// empty if there are none.
QelSSEBoundingBox QelDLComputeBoundingBox(const QelDisplayList* displayList,
                                          const QelMatrix& transform, uint32_t mask);

// The box around the nodes in the space of their group, the first node of the list. The origin if
// there is nothing to measure; none if the first node isn't a group or its matrix is singular. For
// clients.
std::optional<QelSSEBoundingBox> QelDLComputeGroupBoundingBox(std::span<QelDLNode* const> nodes);

// Makes a spot or point light fade from the nearest to the farthest point of the geometry's box.
// Changes nothing for other lights or without geometry.
void QelDLFitLightAttenuation(QelLight* light, const QelDisplayList* displayList,
                              const QelMatrix& transform); // for clients
