// Edits the texture file names of all materials of a scene.
#pragma once

#include "records/QelScene.h"

// Replaces the extension of every name, given without the dot. Null adds ".qmd" to names without an
// extension.
void QelSceneSetTextureExtensions(QelScene* scene, const char* extension);

// Replaces every name that contains the search text. Returns the last material changed, with its
// slot, or null.
QelMaterial* QelSceneReplaceTextureName(QelScene* scene, const char* search, const char* newName,
                                        int* slot);
