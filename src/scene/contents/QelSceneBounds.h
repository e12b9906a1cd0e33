// The size of a scene, and the depth range that it needs in front of a camera.
#pragma once

#include "records/QelScene.h"

// Measures all meshes, including ground planes, and the scene without them. False if the scene has
// no extent along two axes, as an empty scene. Throws qel_exception without memory.
bool QelSceneComputeBoundingBox(QelScene* scene); // for clients

// What a camera sees in depth.
struct QelSceneDepth {
    float nearPlane,
        farPlane;   // the clip planes; an orthographic near one may lie behind the camera
    float distance; // to the middle of the scene
    float radius;   // what had to fit in around it
};

struct QelViewpoint {
    QelPositionRecord camera;
    bool orthographic;
    float fieldOfView; // degrees
};

// The clip planes that show the whole scene. `matrix` places the meshes; `extent` is their overall
// size. With `ground`, a ground around that box is visible too. Values that aren't finite are
// reported, but used.
QelSceneDepth QelSceneComputeNearFarPlanes(const QelScene& scene, const QelMatrix& matrix,
                                           const QelVector3& extent, const QelViewpoint& view,
                                           const QelBoundingBox9* ground = nullptr);
