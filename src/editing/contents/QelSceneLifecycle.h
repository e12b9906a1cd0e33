// Creates, clears and releases scenes.
#pragma once

#include "records/QelScene.h"

// A record with an empty material list and all other bytes undefined, or null without memory.
QelScene* QelAllocSceneRecord();

// An empty scene; null without memory. The second form throws qel_exception instead.
QelScene* QelCreateScene();
QelScene* QelCreateSceneOrThrow();

// Initialises every field except the material list. Lists are dropped, not released.
void QelSceneInitGlobals(QelScene* scene);

// Releases only the record and the buffer of its material list.
void QelFreeSceneRecord(QelScene* scene);

// Releases the scene and everything in it.
void QelKillScene(QelScene* scene);

// Releases everything that the preparation of a scene computes. Positions, texture coordinates and
// faces stay.
void QelSceneReleaseDerivedMeshData(QelScene* scene);

// Zeroes the host's scratch space in meshes and lights.
void QelSceneClearReservedBlocks(QelScene* scene);
