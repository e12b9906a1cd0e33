// Keeps the texture coordinate ranges of a material's map slots in step with their transforms.
#pragma once

#include "records/QelMaterial.h"

// Gives the slots that show the same texture as `slot` its transform and range: all of them, or
// only the other one of the pair diffuse and opacity.
void QelMaterialShareTextureTransform(QelMaterial* material, int slot, bool allSlots);

// Re-expresses the slot's range under the transform of `newTransform`. The slot's own transform is
// left as it is.
void QelMaterialRemapUVBounds(QelMaterial* material, int slot,
                              const QelTextureMatProp& newTransform);

void QelMaterialSetAllSlotsFlag(QelMaterial* material, bool flag);
