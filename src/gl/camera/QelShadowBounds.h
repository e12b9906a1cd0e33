// How much of the scene the shadow maps have to hold.
#pragma once

#include <optional>

#include "gl/camera/QelGLCamera.h"
#include "math/shapes/QelSSEBoundingBox.h"

struct QelDisplayList;
struct QelMesh;

struct QelShadowBounds {
    QelSSEBoundingBox casters;   // wherever they are
    QelSSEBoundingBox receivers; // as far as the camera sees them
};

// `groundPlane` receives shadows too; null when there is none to see. Nothing when the camera sees
// no space.
std::optional<QelShadowBounds> QelComputeShadowBounds(const QelGLCamera& camera,
                                                      const QelCameraSetup& setup,
                                                      const QelDisplayList* displayList,
                                                      const QelMesh* groundPlane);
