// Scenes: making them, clearing them, releasing them.
#pragma once

#include "records/QelScene.h"

// A record with an empty material list and every other byte undefined, or null without memory.
QelScene* QelAllocSceneRecord();

// An empty scene; null without memory. The second form throws qel_exception instead.
QelScene* QelCreateScene();
QelScene* QelCreateSceneOrThrow();

// Gives every field but the material list its first value. Lists are dropped, not released.
void QelSceneInitGlobals(QelScene* scene);

// Releases the record and the buffer of its material list, nothing else.
void QelFreeSceneRecord(QelScene* scene);

// Releases the scene with everything in it.
void QelKillScene(QelScene* scene);

// Drops what the preparation of a scene computes; positions, texture coordinates and faces stay.
void QelSceneReleaseDerivedMeshData(QelScene* scene);

// Zeroes the blocks of meshes and lights that are the host's scratch space.
void QelSceneClearReservedBlocks(QelScene* scene);
