// The materials that a geometry preview shows in place of the scene's own.
#pragma once

#include "records/QelMaterial.h"

struct QelDisplayList;
struct QelRenderState;

// Stands in the opacity slot's `chunkURange[0]` of a preview material whose opacity is the alpha of
// the replaced material's diffuse texture.
constexpr float kQelOpacityFromDiffuseMark = 20000;

// What stands for material `index` of the display list, which must exist: the host's preview
// material with the shape-giving maps of the scene's, or a copy of the scene's own. The copy owns
// nothing.
QelMaterial QelMakePreviewMaterial(const QelDisplayList& displayList, int32_t index,
                                   const QelRenderState& state);
