// How large a scene is, and how much of the depth in front of a camera it takes.
#pragma once

#include "records/QelScene.h"

// Measures all meshes, ground planes included, and the scene from all the others. False for a scene
// without extent along two axes; an empty scene is one.
bool QelSceneComputeBoundingBox(QelScene* scene);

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

// Where the clip planes must lie for the whole scene to be seen. `matrix` places the meshes;
// `extent` is how large they are together. With `ground`, a ground around that box is in view too.
// Values that aren't finite are reported and computed with.
QelSceneDepth QelSceneComputeNearFarPlanes(const QelScene& scene, const QelMatrix& matrix,
                                           const QelVector3& extent, const QelViewpoint& view,
                                           const QelBoundingBox9* ground = nullptr);
