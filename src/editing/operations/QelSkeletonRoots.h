// Connects the animation nodes of a scene's skinned meshes and their bones to a common root, so
// that the skeleton moves as a whole.
#pragma once

#include "records/QelScene.h"

// Does nothing if there is such a root already. Throws qel_exception without memory for the node of
// a mesh.
void QelSceneBuildSkeletonRoots(QelScene* scene);

void QelSceneRemoveSkeletonNodes(QelScene* scene);
