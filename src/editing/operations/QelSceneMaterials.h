// Changes the material list of a scene and the faces, which refer to it by index.
#pragma once

#include <vector>

#include "records/QelScene.h"

// The material of that name, created if there is none. Null without memory.
QelMaterial* QelSceneAddMaterial(QelScene* scene, const char* name);

// Adds a default material if the scene has none, since every face needs one. False without memory.
bool QelSceneEnsureMaterial(QelScene* scene);

// Releases materials with everything they own. The caller renumbers the faces.
void QelSceneRemoveMaterialAt(QelScene* scene, int index);
void QelMaterialListRemoveByName(QelMaterialList* materials, const char* name);
void QelMaterialListRemoveById(QelMaterialList* materials, const char* id);

// Merges materials that look the same, if there are at least nine of a kind.
void QelSceneMergeDuplicateMaterials(QelScene* scene);

// Always keeps the ground plane's material.
void QelSceneRemoveUnusedMaterials(QelScene* scene);

// A stable sort by material index. For meshes that aren't prepared yet: triangles and edges depend
// on the order of the faces.
void QelMeshSortFacesByMaterial(QelMesh* mesh);
void QelSceneSortFacesByMaterial(QelScene* scene);

// Numbers all but one of the materials with the same name, and renames animation nodes with them.
// Empties the array, a work list of the scene's materials.
void QelMakeMaterialNamesUnique(std::vector<QelMaterial*>* materials, QelScene* scene);
