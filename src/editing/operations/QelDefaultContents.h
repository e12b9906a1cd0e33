// Lights and a ground plane for scenes that have none.
#pragma once

#include "records/QelScene.h"

// A sun and a faint ambient light, unless the scene already has lights.
void QelSceneAddDefaultLights(QelScene* scene);

// A ground plane under the box, with its material and animation node. Throws qel_exception without
// memory; there is no plane then.
void QelSceneAddGroundPlane(QelScene* scene, const QelBoundingBox9& box);

// Null when there is none.
QelMesh* QelSceneFindGroundPlane(const QelScene& scene);
QelMaterial* QelSceneGetGroundPlaneMaterial(const QelScene& scene); // of the plane's first face

// The material marked as the ground plane's. Null and 0xFFFFFFFF if there is none, but index 0
// without a scene.
QelMaterial* QelSceneFindGroundPlaneMaterial(const QelScene* scene);
uint32_t QelSceneFindGroundPlaneMaterialIndex(const QelScene* scene);
