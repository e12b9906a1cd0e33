// The materials that a geometry preview shows in place of the scene's own.
#pragma once

#include "records/QelMaterial.h"

struct QelDisplayList;
struct QelRenderState;

// Marks the opacity slot of a preview material, in `chunkURange[0]`, when the opacity comes from
// the alpha of the replaced material's diffuse texture.
constexpr float kQelOpacityFromDiffuseMark = 20000;

// The replacement for an existing material of the display list: the host's preview material with
// the scene material's maps that change the shape, or a copy of the scene's own. The copy owns
// nothing.
QelMaterial QelMakePreviewMaterial(const QelDisplayList& displayList, int32_t index,
                                   const QelRenderState& state);
