// Calls that want positions instead of a picture: what a point of the screen hits, and where lights
// and outlines are on the screen. The render state holds the questions and receives the answers.
#pragma once

#include "scene/frame/QelBoundRecord.h"

class QelGLCamera;

// The values of QelRenderState::pointProjectionMode. The first four are about the entries of
// `faceList`: each has a face and, in `projectedPoints`, a point of the screen with x and y from 0
// to 1 and y from the top down. The answer replaces that point.
enum QelPointProjectionMode : uint32_t {
    kProjectToTexture = 0,   // the texture coordinate there
    kProjectToSurface = 1,   // the position and normal there
    kProjectToRay = 2,       // without a face, the ray below the point: its start, and the way to
                             // its end in place of the normal
    kProjectToGround = 3,    // without a face, the ground plane's point, from the plane's middle
    kProjectLights = 4,      // where each light node is, in pixels, and its depth
    kProjectOutlines = 5,    // the same for the points of the selected object's outlines
    kProjectionMatrices = 6, // the camera's matrices, for the whole view
};

// The face id of an entry that has no face.
constexpr uint32_t kQelNoProjectionFace = 0xF000BAAD;

// What can't be found keeps its entry or gets a value far outside, as the host knows it.
void QelProjectPoints(const QelBoundRecord& bound, const QelGLCamera& camera);
