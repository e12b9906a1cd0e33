// How large what a display list shows is, by the boxes that its meshes have. Ground planes don't
// count.
#pragma once

#include <optional>
#include <span>

#include "math/shapes/QelSSEBoundingBox.h"
#include "records/QelDisplayList.h"
#include "records/QelLight.h"

// The box around the nodes that have one of the render flags in `mask`, in the space of the
// transform; the empty box when there is none.
QelSSEBoundingBox QelDLComputeBoundingBox(const QelDisplayList* displayList,
                                          const QelMatrix& transform, uint32_t mask);

// The box around the nodes in the space of their group, which is the first node of the list. The
// origin when there is nothing to measure; none when the first node is no group or flattens space.
std::optional<QelSSEBoundingBox> QelDLComputeGroupBoundingBox(std::span<QelDLNode* const> nodes);

// Lets a spot or point light fade from the nearest to the farthest point of the geometry's box.
// Other lights, and all without geometry, stay as they are.
void QelDLFitLightAttenuation(QelLight* light, const QelDisplayList* displayList,
                              const QelMatrix& transform);
