// Lays a flat colour over the faces of each material, so that one sees which of them are selected,
// and which lies under the pointer.
#pragma once

#include "overlay/QelOverlayInput.h"

struct MaterialOverlayColorScheme;

void QelTintSelectedMaterials(const QelOverlayInput& input,
                              const MaterialOverlayColorScheme& colors);

// On the selected meshes, whatever materials are selected.
void QelTintHoveredMaterial(const QelOverlayInput& input, const MaterialOverlayColorScheme& colors);
