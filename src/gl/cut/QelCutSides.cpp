#include "gl/cut/QelCutSides.h"

#include "gl/camera/QelGLCamera.h"
#include "records/QelRenderState.h"
#include "scene/settings/QelCrossSection.h"
#include "scene/settings/QelRenderStyles.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

bool IsEyeOnPositiveSide(const QelGLCamera& camera, const float4& plane) {
    return camera.IsOrthographic() ? plane.z > 0 : plane.w > 0;
}

} // namespace

std::vector<QelCutSide> QelGetCutSides(const QelRenderState& state, const QelGLCamera& camera) {
    const std::optional<float4> plane = QelGetCrossSectionPlane(state);
    if (!plane) return {{&state.currentRenderSettings, std::nullopt, std::nullopt}};
    const float4 inEyeSpace = QelTransformPlane(*plane, camera.GetCameraTransform());
    const bool seesPositive = IsEyeOnPositiveSide(camera, inEyeSpace);
    const QelCutSide positive = {&state.currentRenderSettings, inEyeSpace, *plane, !seesPositive};
    const QelCutSide negative = {&state.contextRenderSettings, -inEyeSpace, -*plane, seesPositive};
    if (seesPositive) return {negative, positive};
    return {positive, negative};
}

bool QelIsInHalves(const QelRenderState& state) {
    const QelRenderSettings& current = state.currentRenderSettings;
    const QelRenderSettings& context = state.contextRenderSettings;
    if (!state.clipPlane.enabled) return false;
    const bool haveSameLines = QelRenderSettingsHaveSameLines(current, context);
    if (QelDrawsFacesIn(current, k3DStyleRayTraced) && QelDrawsFacesIn(context, k3DStyleRayTraced))
        return !haveSameLines;
    if (state.clipPlane.drawPlane || state.clipPlane.drawIntersection) return true;
    if (current.render_faces || context.render_faces)
        return !QelRenderSettingsEqual(current, context);
    return !haveSameLines || current.passFlag != context.passFlag;
}

std::vector<QelCutSide> QelGetSurfaceSides(const QelRenderState& state, const QelGLCamera& camera) {
    if (!QelIsInHalves(state)) return {{&state.currentRenderSettings, std::nullopt, std::nullopt}};
    std::vector<QelCutSide> sides = QelGetCutSides(state, camera);
    const float margin = QelGetCutMargin(state);
    const bool isCovered = sides.back().settings->render_faces;
    sides.front().cut->w += isCovered ? margin : -margin;
    sides.back().cut->w -= margin;
    return sides;
}
