// Moves, rotates and scales a whole scene.
//
// Without animation this changes the positions of the meshes and what is perpendicular to them,
// otherwise their object matrices and the placements and keys of the animation's roots; the nodes
// below these move with them. Boxes aren't updated: measure the meshes again. Both functions throw
// qel_exception without memory; the scene is where it was then.
#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelScene.h"

// Transforms meshes, cameras and animation, but not the ground plane.
void QelSceneTransform(QelScene* scene, const QelSSEMatrix& transform);

// Moves the middle of the scene's lower left edge to the origin and scales the scene to half the
// target height along its up axis. If a box is given, it replaces the scene's, and `factor` applies
// too. Returns the scale.
float QelSceneFitToSize(float targetSize, QelScene* scene, float factor,
                        const QelBoundingBox9* box);
