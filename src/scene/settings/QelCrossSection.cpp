#include "scene/settings/QelCrossSection.h"

#include "math/views/QelViewMatrices.h"

std::optional<float4> QelGetCrossSectionPlane(const QelRenderState& state) {
    if (!state.clipPlane.enabled) return std::nullopt;
    const auto section = QelComputeCrossSection(state.clipPlane, state.initialBoundingBox);
    return section ? section->plane : float4(0.0f);
}

float4 QelTransformPlane(const float4& plane, const QelSSEMatrix& toOldSpace) {
    const float4* columns = toOldSpace.columns;
    return float4(Dot4(columns[0], plane), Dot4(columns[1], plane), Dot4(columns[2], plane),
                  Dot4(columns[3], plane));
}
