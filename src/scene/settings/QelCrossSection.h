// The plane that cuts the scene. The current render settings apply on its positive side, the
// context settings beyond it.
#pragma once

#include <optional>

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelRenderState.h"

// In world space; none if the scene isn't cut.
std::optional<float4> QelGetCrossSectionPlane(const QelRenderState& state);

// The same plane in another space. `toOldSpace` transforms from the new space to the plane's own.
float4 QelTransformPlane(const float4& plane, const QelSSEMatrix& toOldSpace);
