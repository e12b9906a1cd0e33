#include "gl/cut/QelShownHalf.h"

#include "records/QelRenderState.h"
#include "scene/settings/QelCrossSection.h"

std::optional<float4> QelGetShownHalf(const QelRenderState& state) {
    const std::optional<float4> plane = QelGetCrossSectionPlane(state);
    if (!plane || !state.contextRenderSettings.render_faces) return plane;
    if (state.currentRenderSettings.render_faces) return std::nullopt;
    return -*plane;
}
