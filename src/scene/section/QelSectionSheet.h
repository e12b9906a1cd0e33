// The sheet that shows the user where the scene is cut.
#pragma once

#include <array>
#include <optional>

#include "records/QelBoundingBox9.h"
#include "records/QelRenderState.h"

// The corners of a square in the plane of the cross-section, as wide as the scene's box is from
// corner to corner. None while the scene is whole, and for settings that describe no plane.
std::optional<std::array<QelVector3, 4>> QelGetSectionSheet(const QelRenderState& state,
                                                            const QelBoundingBox9& sceneBox);
