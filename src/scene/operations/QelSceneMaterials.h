// Changes the material list of a scene and keeps the faces, which index it, in step.
#pragma once

#include <vector>

#include "records/QelScene.h"

// The material of that name, made when there is none. Null without memory.
QelMaterial* QelSceneAddMaterial(QelScene* scene, const char* name);

// Gives a scene without materials a default one, since every face needs one. False without memory.
bool QelSceneEnsureMaterial(QelScene* scene);

// Release materials with what they own. The faces aren't renumbered: the caller sees to that.
void QelSceneRemoveMaterialAt(QelScene* scene, int index);
void QelMaterialListRemoveByName(QelMaterialList* materials, const char* name);
void QelMaterialListRemoveById(QelMaterialList* materials, const char* id);

// Makes one of materials that look the same, where there are at least nine of a kind.
void QelSceneMergeDuplicateMaterials(QelScene* scene);

// The ground plane's material stays in any case.
void QelSceneRemoveUnusedMaterials(QelScene* scene);

// Sort by material index; equal ones keep their order. For meshes that aren't prepared yet:
// triangles and edges go by the order of the faces.
void QelMeshSortFacesByMaterial(QelMesh* mesh);
void QelSceneSortFacesByMaterial(QelScene* scene);

// Numbers all but one of the materials that share a name; animation nodes that are called like them
// are renamed along. Empties the array, which is a work list of the scene's materials.
void QelMakeMaterialNamesUnique(std::vector<QelMaterial*>* materials, QelScene* scene);
