// The plane that cuts the scene open. On its positive side the current render settings apply,
// beyond it those of the context.
#pragma once

#include <optional>

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelRenderState.h"

// In world space; nothing while the scene is whole.
std::optional<float4> QelGetCrossSectionPlane(const QelRenderState& state);

// The same plane in another space. `toOldSpace` leads from the new space back to the plane's own.
float4 QelTransformPlane(const float4& plane, const QelSSEMatrix& toOldSpace);
