#pragma once

#include <optional>

#include "math/matrix/QelSSEMatrix.h"
#include "scene/frame/QelBoundRecord.h"

// The position of the scene's ground.
struct QelGroundPlaneFrame {
    float4 point;
    float4 normal;
    // From the world to the visible ground plane: 0 to 1 across it, and the height above it. None
    // while it is hidden.
    std::optional<QelSSEMatrix> worldToPlane;
};

QelGroundPlaneFrame QelGetGroundPlaneFrame(const QelBoundRecord& bound);
