// Ties the animation nodes of a scene's skinned meshes and their bones to one common root, so that
// the skeleton moves as a whole.
#pragma once

#include "records/QelScene.h"

// Does nothing when there is such a root already. Throws qel_exception without memory for the node
// of a mesh.
void QelSceneBuildSkeletonRoots(QelScene* scene);

void QelSceneRemoveSkeletonNodes(QelScene* scene);
