// Exchanges the geometry of a scene: all meshes for one, or one mesh for a new version of it.
#pragma once

#include "records/QelScene.h"

// Makes one mesh of all that are neither hidden nor ground planes, in scene space, and releases all
// others, the ground plane and the animation with them. Faces whose material is more transparent
// than the threshold (0 to 1) are hidden; a negative threshold hides none. Null, and the scene as
// it was, without memory or when the scene shows nothing; a negative threshold merges in any case.
// The merged mesh has to be prepared.
QelMesh* QelSceneMergeMeshes(QelScene* scene, float transparencyThreshold);

// Gives the scene's mesh of the same name the geometry of `newMesh`, which is released, and returns
// it. Its placement and its shadow settings stay. With `remapMaterials` the new faces move to the
// materials of the old ones, counted from the first face. Null, and `newMesh` stays with the
// caller, when the scene has no such mesh.
QelMesh* QelSceneReplaceMesh(QelScene* scene, QelMesh* newMesh, bool remapMaterials);
