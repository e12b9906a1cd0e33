// Tints the faces of each material, to show which materials are selected and which one is under the
// pointer.
#pragma once

#include "overlay/QelOverlayInput.h"

struct MaterialOverlayColorScheme;

void QelTintSelectedMaterials(const QelOverlayInput& input,
                              const MaterialOverlayColorScheme& colors);

// Only on the selected meshes, whichever materials are selected.
void QelTintHoveredMaterial(const QelOverlayInput& input, const MaterialOverlayColorScheme& colors);
