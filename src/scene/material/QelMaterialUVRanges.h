// Keeps the texture coordinate ranges of a material's map slots consistent with their transforms.
// For clients; nothing in the library calls it.
#pragma once

#include "records/QelMaterial.h"

// Copies transform and range of `slot` to other slots with the same texture: to all, or only
// between diffuse and opacity.
void QelMaterialShareTextureTransform(QelMaterial* material, int slot, bool allSlots);

// Converts the slot's range to the transform of `newTransform`. Doesn't change the slot's own
// transform.
void QelMaterialRemapUVBounds(QelMaterial* material, int slot,
                              const QelTextureMatProp& newTransform);

void QelMaterialSetAllSlotsFlag(QelMaterial* material, bool flag);
