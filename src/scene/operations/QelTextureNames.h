// Edits the texture file names of all materials of a scene.
#pragma once

#include "records/QelScene.h"

// Gives every name the extension, without a dot, in place of its own. Null gives ".qmd" to the
// names without one.
void QelSceneSetTextureExtensions(QelScene* scene, const char* extension);

// Puts the new name in place of every name that contains the search text. Returns the material that
// was changed last, with its slot, or null.
QelMaterial* QelSceneReplaceTextureName(QelScene* scene, const char* search, const char* newName,
                                        int* slot);
