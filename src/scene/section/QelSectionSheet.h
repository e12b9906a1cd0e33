// The sheet that shows where the scene is cut.
#pragma once

#include <array>
#include <optional>

#include "records/QelBoundingBox9.h"
#include "records/QelRenderState.h"

// The corners of a square on the cross-section, as wide as the diagonal of the scene's box. None if
// the scene isn't cut or the settings give no plane.
std::optional<std::array<QelVector3, 4>> QelGetSectionSheet(const QelRenderState& state,
                                                            const QelBoundingBox9& sceneBox);
