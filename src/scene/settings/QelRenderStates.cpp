#include "scene/settings/QelRenderStates.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "math/QelUnits.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelQuaternion.h"
#include "scene/settings/QelObjectPlacements.h"
#include "scene/settings/QelRenderStyles.h"
#include "scene/settings/QelSettingValues.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

// An override of the context settings saves everything from the clip plane to the current settings.
constexpr size_t kOverrideStart = offsetof(QelRenderState, clipPlane);
constexpr size_t kOverrideSize = offsetof(QelRenderState, currentRenderSettings) - kOverrideStart;

uint8_t* OverriddenBytes(QelRenderState* state) {
    return reinterpret_cast<uint8_t*>(state) + kOverrideStart;
}

bool FocusEqual(const QelRenderState& a, const QelRenderState& b) {
    return QelNearlyEqual(a.focusPoint, b.focusPoint) && QelNearlyEqual(a.focalBlur, b.focalBlur) &&
           QelNearlyEqual(a.focusFraction, b.focusFraction);
}

bool ClipPlanesEqual(const QelClipPlaneSettings& a, const QelClipPlaneSettings& b) {
    return QelNearlyEqual(a.planeColor, b.planeColor) &&
           QelNearlyEqual(a.intersectionColor, b.intersectionColor) &&
           QelNearlyEqual(a.offsetPercent, b.offsetPercent) && QelNearlyEqual(a.tiltA, b.tiltA) &&
           QelNearlyEqual(a.tiltB, b.tiltB) && QelNearlyEqual(a.planeOpacity, b.planeOpacity) &&
           a.alignment == b.alignment && a.enabled == b.enabled && a.flip == b.flip &&
           a.drawPlane == b.drawPlane && a.drawIntersection == b.drawIntersection;
}

void BlendLens(const QelRenderState& a, const QelRenderState& b, double t, QelRenderState* out) {
    out->fieldOfView = QelBlend(a.fieldOfView, b.fieldOfView, t);
    out->focalBlur = QelBlend(a.focalBlur, b.focalBlur, t);
    out->focusFraction = QelBlend(a.focusFraction, b.focusFraction, t);
    out->focusPoint = QelBlend(a.focusPoint, b.focusPoint, t);
    out->orthographicScale = QelBlend(a.orthographicScale, b.orthographicScale, t);
}

QelQuat Orientation(const QelPositionRecord& position) { return ToQuat(ToMatrix(position)); }

// The weights of both ends when two rotations are blended along the arc. For equal rotations this
// is the linear blend.
struct ArcWeights {
    double a, b;
};
ArcWeights WeightsOnArc(const QelQuat& a, const QelQuat& b, double t) {
    constexpr double kSmallestAngle = 1e-6;
    const double angle = std::acos(std::min(1.0, std::fabs(double{Dot(a, b)})));
    if (!(angle > kSmallestAngle)) return {1 - t, t};
    return {std::sin((1 - t) * angle) / std::sin(angle), std::sin(t * angle) / std::sin(angle)};
}

} // namespace

void QelInitRenderState(QelRenderState* state) {
    *state = {};
    state->initialBoundingBox = {kQelUnsetBoxValue, kQelUnsetBoxValue, kQelUnsetBoxValue,
                                 kQelUnsetBoxValue, kQelUnsetBoxValue, kQelUnsetBoxValue,
                                 kQelUnsetBoxValue, kQelUnsetBoxValue, kQelUnsetBoxValue};
    state->fieldOfView = 42;
    state->focusFraction = 0.5f;
    state->focusPoint = {0.5f, 0.5f};
    QelInitUnitScales(&state->objectPlacement);
    state->clipPlane.planeOpacity = 0.5f;
    state->clipPlane.drawPlane = 1;
    state->viewSerial = 999;
    state->host66856 = 1;
    state->faceListCount = -1;
    state->materialFilter = -1;
    state->textureRequestFlag = 1;
    QelRenderStateInitDocumentScale(state);
}

void QelRenderStateInitDocumentScale(QelRenderState* state) {
    state->documentScale = {};
    state->documentScale.scale = 1;
    state->documentScale.unit = kQelUnitMillimetres;
    state->documentScale.host20 = 1;
}

std::optional<QelRaytraceSplit> QelRenderStateSplitRaytraceMix(const QelRenderState& state) {
    if (!QelRenderStateCheckRaytraceMix(state).Both()) return std::nullopt;
    std::optional<QelRaytraceSplit> split = QelRaytraceSplit{state, state};
    for (QelRenderSettings* side :
         {&split->gl.currentRenderSettings, &split->gl.contextRenderSettings})
        side->face_style = k3DStyleRaytraceOverlay;

    QelRenderState& raytrace = split->raytrace;
    for (QelRenderSettings* side :
         {&raytrace.currentRenderSettings, &raytrace.contextRenderSettings}) {
        side->face_style = k3DStyleRayTraced;
        side->render_edges = 0;
        side->render_points = 0;
    }
    raytrace.clipPlane.drawPlane = 0;
    raytrace.clipPlane.drawIntersection = 0;
    raytrace.clipPlane.planeOpacity = 0;
    return split;
}

QelContextSettingsOverride::QelContextSettingsOverride(QelRenderSettings* settings,
                                                       QelRenderState* state)
    : fState(state), fSaved(OverriddenBytes(state), OverriddenBytes(state) + kOverrideSize) {
    if (!state->clipPlane.enabled || !state->contextRenderSettings.render_faces) return;

    state->contextRenderSettings = *settings;
    state->contextRenderSettings.render_faces = 1;
    state->contextRenderSettings.render_edges = 0;
    state->contextRenderSettings.render_points = 0;

    if (state->currentRenderSettings.render_faces)
        state->clipPlane.enabled = 0;
    else
        settings->render_faces = 0;
}

QelContextSettingsOverride::~QelContextSettingsOverride() {
    std::copy(fSaved.begin(), fSaved.end(), OverriddenBytes(fState));
}

QelFaceStylesScope::Side QelFaceStylesScope::Save(const QelRenderSettings& settings) {
    return {settings.face_style, settings.render_shadows, settings.trueReflections,
            settings.trueRefractions};
}

void QelFaceStylesScope::Restore(const Side& side, QelRenderSettings* settings) {
    settings->face_style = side.style;
    settings->render_shadows = side.shadows;
    settings->trueReflections = side.reflections;
    settings->trueRefractions = side.refractions;
}

QelFaceStylesScope::QelFaceStylesScope(QelRenderState* state)
    : fState(state),
      fCurrent(Save(state->currentRenderSettings)),
      fContext(Save(state->contextRenderSettings)) {}

QelFaceStylesScope::~QelFaceStylesScope() {
    Restore(fCurrent, &fState->currentRenderSettings);
    Restore(fContext, &fState->contextRenderSettings);
}

bool QelRenderStateEqual(const QelRenderState& a, const QelRenderState& b) {
    return QelNearlyEqual(a.currentCameraPosition.position, b.currentCameraPosition.position) &&
           QelNearlyEqual(a.fieldOfView, b.fieldOfView) &&
           QelPlacementEqual(a.objectPlacement, b.objectPlacement) && FocusEqual(a, b) &&
           a.orthographic == b.orthographic && a.viewSerial == b.viewSerial &&
           ClipPlanesEqual(a.clipPlane, b.clipPlane) &&
           QelRenderSettingsEqual(a.currentRenderSettings, b.currentRenderSettings);
}

bool QelRenderStateCameraEqual(const QelRenderState& a, const QelRenderState& b) {
    return QelNearlyEqual(a.currentCameraPosition.position, b.currentCameraPosition.position) &&
           QelNearlyEqual(a.fieldOfView, b.fieldOfView) && FocusEqual(a, b) &&
           a.orthographic == b.orthographic &&
           (!a.orthographic || QelNearlyEqual(a.orthographicScale, b.orthographicScale));
}

QelRenderState QelInterpolateRenderStateCamera(const QelRenderState& a, const QelRenderState& b,
                                               double t) {
    QelRenderState out = a;
    out.blendStamp = 0;
    out.currentCameraPosition.position =
        QelBlend(a.currentCameraPosition.position, b.currentCameraPosition.position, t);
    BlendLens(a, b, t, &out);
    return out;
}

QelRenderState QelInterpolateRenderStateCameraOrbit(const QelRenderState& a,
                                                    const QelRenderState& b, double t) {
    const QelPositionRecord& from = a.currentCameraPosition.position;
    const QelPositionRecord& to = b.currentCameraPosition.position;
    const QelPositionRecord& object = a.objectPlacement.currentObjectPosition.position;
    const ArcWeights weights = WeightsOnArc(Orientation(from), Orientation(to), t);

    QelRenderState out = QelInterpolateRenderStateCamera(a, b, t);
    QelPositionRecord& position = out.currentCameraPosition.position;
    position.x = static_cast<float>(from.x * weights.a + to.x * weights.b + object.x);
    position.y = static_cast<float>(from.y * weights.a + to.y * weights.b + object.y);
    position.z = static_cast<float>(from.z * weights.a + to.z * weights.b + object.z);
    return out;
}

QelRenderState QelInterpolateRenderStateClipPlane(const QelRenderState& a, const QelRenderState& b,
                                                  double t) {
    QelRenderState out = a;
    out.blendStamp = 0;
    const QelClipPlaneSettings& from = a.clipPlane;
    const QelClipPlaneSettings& to = b.clipPlane;
    out.clipPlane.planeColor = QelBlend(from.planeColor, to.planeColor, t);
    out.clipPlane.intersectionColor = QelBlend(from.intersectionColor, to.intersectionColor, t);
    out.clipPlane.offsetPercent = QelBlend(from.offsetPercent, to.offsetPercent, t);
    out.clipPlane.tiltA = QelBlend(from.tiltA, to.tiltA, t);
    out.clipPlane.tiltB = QelBlend(from.tiltB, to.tiltB, t);
    out.clipPlane.planeOpacity = QelBlend(from.planeOpacity, to.planeOpacity, t);
    out.contextRenderSettings =
        QelInterpolateRenderSettings(a.contextRenderSettings, b.contextRenderSettings, t);
    return out;
}
