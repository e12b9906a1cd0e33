#include "gl/cut/QelShownHalf.h"

#include "records/QelRenderState.h"
#include "scene/settings/QelCrossSection.h"

std::optional<float4> QelGetShownHalf(const QelRenderState& state) {
    const std::optional<float4> plane = QelGetCrossSectionPlane(state);
    const bool showsContext = state.contextRenderSettings.render_faces;
    if (!plane || (showsContext && state.currentRenderSettings.render_faces)) return std::nullopt;
    return (showsContext ? -*plane : *plane) - float4(0, 0, 0, QelGetCutMargin(state));
}
