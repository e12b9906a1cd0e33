// Replaces the geometry of a scene: all meshes by one, or one mesh by a new version.
#pragma once

#include "records/QelScene.h"

// Merges all meshes except hidden ones and ground planes into one, in scene space, and releases the
// others with the ground plane and the animation. Faces with a material more transparent than the
// threshold (0 to 1) are hidden; a negative threshold hides none. The merged mesh still has to be
// prepared.
//
// Returns null if the scene shows nothing, unless the threshold is negative, and without memory;
// the scene looks the same then, but instances may have become meshes of their own.
QelMesh* QelSceneMergeMeshes(QelScene* scene, float transparencyThreshold);

// Replaces the geometry of the mesh with the same name by that of `newMesh`, releases `newMesh` and
// returns the mesh. Placement and shadow settings stay. With `remapMaterials` the new faces use the
// materials of the old ones, counted from the first face. If the scene has no such mesh, returns
// null and `newMesh` stays with the caller.
QelMesh* QelSceneReplaceMesh(QelScene* scene, QelMesh* newMesh, bool remapMaterials);
