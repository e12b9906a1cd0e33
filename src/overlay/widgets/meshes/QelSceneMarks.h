// Marks in the scene, for diagnosis. The camera's matrices must be loaded.
// For clients; nothing in the library calls it.
#pragma once

#include <span>

#include "math/float4.h"
#include "records/QelBoundingBox9.h"
#include "records/QelTypes.h"

struct QelDLNode;

// Their boxes alone, without the handles of a cage: of the mesh that was selected last, say, and of
// the one under the pointer. Nodes that aren't meshes have none, and null is allowed.
void QelDrawNodeBoxes(std::span<const QelDLNode* const> nodes, const float4& color);

// A line through the middle of the scene, far beyond both ends of its box.
void QelDrawAxisLine(const QelBoundingBox9& scene, const QelVector3& direction,
                     const float4& color);
