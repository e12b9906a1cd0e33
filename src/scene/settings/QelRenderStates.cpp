#include "scene/settings/QelRenderStates.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

#include "math/QelUnits.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelQuaternion.h"
#include "scene/settings/QelObjectPlacements.h"
#include "scene/settings/QelRenderStyles.h"
#include "scene/settings/QelSettingValues.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

// What an override of the context settings puts aside: everything from the clip plane to the
// current settings.
constexpr size_t kOverrideStart = offsetof(QelRenderState, clipPlane);
constexpr size_t kOverrideSize = offsetof(QelRenderState, currentRenderSettings) - kOverrideStart;
uint8_t savedContext[kOverrideSize];

uint8_t* OverriddenBytes(QelRenderState* state) {
    return reinterpret_cast<uint8_t*>(state) + kOverrideStart;
}

bool restoresFaceStyles = false;

// In the order in which they are saved.
constexpr uint8_t QelRenderSettings::*kFaceSwitches[] = {
    &QelRenderSettings::render_shadows,
    &QelRenderSettings::trueReflections,
    &QelRenderSettings::trueRefractions,
};
static_assert(kQelFaceSwitches == 2 * std::size(kFaceSwitches));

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

QelQuat Orientation(const QelPositionRecord& position) {
    QelMatrix matrix;
    QelPositionToMatrix(position, &matrix);
    QelQuat rotation;
    QelMatrixToQuat(matrix, &rotation);
    return rotation;
}

// How much of each end a blend along the arc between two rotations takes. Between equal rotations
// that is the straight blend.
void ArcWeights(const QelQuat& a, const QelQuat& b, double t, double* weightA, double* weightB) {
    constexpr double kSmallestAngle = 1e-6;
    const double angle = std::acos(std::min(1.0, std::fabs(double{QelQuatDot(a, b)})));
    const bool straight = !(angle > kSmallestAngle);
    *weightA = straight ? 1 - t : std::sin((1 - t) * angle) / std::sin(angle);
    *weightB = straight ? t : std::sin(t * angle) / std::sin(angle);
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

int32_t QelRenderStateSplitRaytraceMix(const QelRenderState& state, QelRenderState* glState,
                                       QelRenderState* raytraceState) {
    const bool mixed = QelRenderStateCheckRaytraceMix(state);
    *raytraceState = state;
    *glState = state;
    if (!mixed) return 0;

    for (QelRenderSettings* side :
         {&glState->currentRenderSettings, &glState->contextRenderSettings})
        side->face_style = k3DStyleRaytraceOverlay;

    for (QelRenderSettings* side :
         {&raytraceState->currentRenderSettings, &raytraceState->contextRenderSettings}) {
        side->face_style = k3DStyleRayTraced;
        side->render_edges = 0;
        side->render_points = 0;
    }
    raytraceState->clipPlane.drawPlane = 0;
    raytraceState->clipPlane.drawIntersection = 0;
    raytraceState->clipPlane.planeOpacity = 0;
    return 1;
}

void QelRenderStateOverrideContextSettings(QelRenderSettings* settings, QelRenderState* state) {
    std::memcpy(savedContext, OverriddenBytes(state), kOverrideSize);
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

void QelRenderStateRestoreContextSettings(QelRenderState* state) {
    std::memcpy(OverriddenBytes(state), savedContext, kOverrideSize);
}

void QelRenderStateSaveFaceStyles(const QelRenderState& state, QelFaceStyles* styles,
                                  uint8_t* switches) {
    *styles = {state.currentRenderSettings.face_style, state.contextRenderSettings.face_style};
    if (!switches) return;
    for (const QelRenderSettings* side :
         {&state.currentRenderSettings, &state.contextRenderSettings}) {
        for (const auto faceSwitch : kFaceSwitches)
            *switches++ = side->*faceSwitch;
    }
}

void QelRenderStateRestoreFaceStyles(const QelFaceStyles& styles, const uint8_t* switches,
                                     QelRenderState* state) {
    if (!restoresFaceStyles) return;
    state->currentRenderSettings.face_style = styles.current;
    state->contextRenderSettings.face_style = styles.context;
    if (!switches) return;
    for (QelRenderSettings* side : {&state->currentRenderSettings, &state->contextRenderSettings}) {
        for (const auto faceSwitch : kFaceSwitches)
            side->*faceSwitch = *switches++;
    }
}

void QelArmFaceStyleRestore(bool armed) { restoresFaceStyles = armed; }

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

void QelInterpolateRenderStateCamera(const QelRenderState& a, const QelRenderState& b, double t,
                                     QelRenderState* out) {
    const QelPositionRecord position =
        QelBlend(a.currentCameraPosition.position, b.currentCameraPosition.position, t);
    *out = a;
    out->blendStamp = 0;
    out->currentCameraPosition.position = position;
    BlendLens(a, b, t, out);
}

void QelInterpolateRenderStateCameraOrbit(const QelRenderState& a, const QelRenderState& b,
                                          double t, QelRenderState* out) {
    const QelPositionRecord& from = a.currentCameraPosition.position;
    const QelPositionRecord& to = b.currentCameraPosition.position;
    const QelPositionRecord& object = a.objectPlacement.currentObjectPosition.position;
    double weightA, weightB;
    ArcWeights(Orientation(from), Orientation(to), t, &weightA, &weightB);

    QelPositionRecord position = QelBlend(from, to, t);
    position.x = static_cast<float>(from.x * weightA + to.x * weightB + object.x);
    position.y = static_cast<float>(from.y * weightA + to.y * weightB + object.y);
    position.z = static_cast<float>(from.z * weightA + to.z * weightB + object.z);

    *out = a;
    out->blendStamp = 0;
    out->currentCameraPosition.position = position;
    BlendLens(a, b, t, out);
}

void QelInterpolateRenderStateClipPlane(const QelRenderState& a, const QelRenderState& b, double t,
                                        QelRenderState* out) {
    *out = a;
    out->blendStamp = 0;
    const QelClipPlaneSettings& from = a.clipPlane;
    const QelClipPlaneSettings& to = b.clipPlane;
    out->clipPlane.planeColor = QelBlend(from.planeColor, to.planeColor, t);
    out->clipPlane.intersectionColor = QelBlend(from.intersectionColor, to.intersectionColor, t);
    out->clipPlane.offsetPercent = QelBlend(from.offsetPercent, to.offsetPercent, t);
    out->clipPlane.tiltA = QelBlend(from.tiltA, to.tiltA, t);
    out->clipPlane.tiltB = QelBlend(from.tiltB, to.tiltB, t);
    out->clipPlane.planeOpacity = QelBlend(from.planeOpacity, to.planeOpacity, t);
    QelInterpolateRenderSettings(a.contextRenderSettings, b.contextRenderSettings, t,
                                 &out->contextRenderSettings);
}
