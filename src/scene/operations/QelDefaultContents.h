// What a scene gets when the host gives it none: lights and a ground plane.
#pragma once

#include "records/QelScene.h"

// A sun and a faint surrounding light, unless the scene has a light of any kind already.
void QelSceneAddDefaultLights(QelScene* scene);

// A ground plane under the box, with its material and animation node. Throws qel_exception without
// memory; there is no plane then.
void QelSceneAddGroundPlane(QelScene* scene, const QelBoundingBox9& box);

// Null when there is none.
QelMesh* QelSceneFindGroundPlane(const QelScene& scene);
QelMaterial* QelSceneGetGroundPlaneMaterial(const QelScene& scene); // of the plane's first face

// The material that is marked as the ground plane's: null and 0xFFFFFFFF when there is none, but
// index 0 without a scene.
QelMaterial* QelSceneFindGroundPlaneMaterial(const QelScene* scene);
uint32_t QelSceneFindGroundPlaneMaterialIndex(const QelScene* scene);
