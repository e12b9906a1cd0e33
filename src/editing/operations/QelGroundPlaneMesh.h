// The flat rectangle under a scene that catches its shadows.
#pragma once

#include "records/QelMesh.h"

// A prepared mesh at the bottom of the box, `sizeFactor` times as large: a square based on the
// box's diagonal, or the box's own outline slightly above the bottom. Throws qel_exception without
// memory.
QelMesh* QelCreateGroundPlaneMesh(const QelBoundingBox9& box, uint32_t upAxis, float sizeFactor,
                                  int32_t materialIndex, bool square);
