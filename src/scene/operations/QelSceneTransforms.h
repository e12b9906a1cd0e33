// Moves, turns and scales a scene as a whole.
//
// In a scene without animation the positions of the meshes are changed, in an animated one their
// object matrices and the placements and keys of their animation nodes. Normals, tangents and boxes
// stay as they are: prepare and measure the meshes again.
#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelScene.h"

// Carries meshes, cameras and animation over to where the transform takes them. The ground plane
// stays where it is.
void QelSceneTransform(QelScene* scene, const QelSSEMatrix& transform);

// Puts the middle of the scene's lower left edge on the origin and gives the scene half the target
// height along its up axis. With a box, which then counts as the scene's, also times `factor`.
// Returns the scale.
float QelSceneFitToSize(float targetSize, QelScene* scene, float factor,
                        const QelBoundingBox9* box);
