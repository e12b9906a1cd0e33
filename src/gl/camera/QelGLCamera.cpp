#include "gl/camera/QelGLCamera.h"

#include <GL/gl.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "base/QelAssert.h"
#include "base/QelDumps.h"
#include "base/QelLog.h"
#include "gl/camera/QelDepthInView.h"
#include "math/QelSSEVector.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/views/QelViewMatrices.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/contents/QelSceneBounds.h"
#include "scene/settings/QelObjectPlacements.h"

namespace {

using Double4 = std::array<double, 4>;

// Pixels of a large image need more than the single precision that the matrices are kept in.
Double4 Transform(const QelSSEMatrix& m, const Double4& v) {
    Double4 out = {};
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row)
            out[row] += m[4 * column + row] * v[column];
    return out;
}

QelSSEMatrix InverseOf(const QelSSEMatrix& m) {
    const auto inverse = InverseInDouble(m);
    QEL_ASSERT(inverse, "The camera's matrix can't be inverted");
    return inverse.value_or(QelSSEMatrix::Identity());
}

QelSceneDepth MeasureDepth(const QelCameraSetup& setup, const QelSSEMatrix& objectTransform,
                           bool withGround) {
    return QelSceneComputeNearFarPlanes(
        *setup.scene, objectTransform, Extent(setup.sceneBox) * setup.objectPlacement.scales,
        {setup.cameraPosition.position, setup.orthographic, setup.fieldOfView},
        withGround ? &setup.referenceBox : nullptr);
}

} // namespace

QelCameraSetup::QelCameraSetup(const QelScene& scene, const QelRenderState& state)
    : scene(&scene),
      cameraPosition(state.currentCameraPosition),
      objectPlacement(state.objectPlacement),
      orthographic(state.orthographic != 0),
      orthographicScale(state.orthographicScale),
      fieldOfView(state.fieldOfView),
      pixelAspectRatio(state.pixelAspectRatio),
      sceneBox(scene.globalBoundingBox),
      referenceBox(state.initialBoundingBox) {}

// ---- Which pixels

void QelGLCamera::SetViewParameters(const QelDrawBuffer& drawBuffer, const QelRect& padding) {
    const QelRect& tile = drawBuffer.tileRect;
    fViewRect = drawBuffer.allTileRect;
    SetTileRect({tile.top - padding.top, tile.left - padding.left, tile.bottom + padding.bottom,
                 tile.right + padding.right});
    SetBase3DLayerSize(drawBuffer.sceneSize);
}

void QelGLCamera::SetBase3DLayerSize(const QelImageSize& size) {
    QEL_ASSERT(size.width > 0 && size.height > 0, "The layer has no size", size.width, size.height);
    fLayerSize = size;
    UpdateMatrices();
}

void QelGLCamera::SetTileRect(const QelRect& tile) {
    QEL_ASSERT(tile.bottom != tile.top, "The tile has no rows");
    fTileRect = tile;
}

QelRect QelGLCamera::GetViewRect() const {
    const QelRect& view = fViewRect;
    const bool unset = !view.top && !view.left && !view.bottom && !view.right;
    return unset ? fTileRect : view;
}

float4 QelGLCamera::GetTileFractions(QelViewPart part) const {
    if (part == QelViewPart::kWholeView) return float4(0, 0, 1, 1);
    const float width = static_cast<float>(std::max(fLayerSize.width, 1));
    const float height = static_cast<float>(std::max(fLayerSize.height, 1));
    const int32_t offset = part == QelViewPart::kTile ? fStripOffset : 0;
    return float4(static_cast<float>(fTileRect.left + offset) / width,
                  1 - static_cast<float>(fTileRect.bottom) / height,
                  static_cast<float>(fTileRect.right + offset) / width,
                  1 - static_cast<float>(fTileRect.top) / height);
}

std::optional<QelGLCamera::StripColumns> QelGLCamera::RestrictTileToViewStrip(int viewIndex,
                                                                              const Strip& strip) {
    const int32_t start = strip.left + (strip.width + strip.gap) * std::max(viewIndex, 0);
    const int32_t end = start + strip.width;
    const int32_t left = fTileRect.left, right = fTileRect.right;
    if (std::max(left, right) < start || std::min(left, right) > end) return std::nullopt;

    const int32_t begin = std::max(strip.mirrored ? end - right : left - start, 0);
    const int32_t stop = std::min(strip.mirrored ? end - left : right - start, strip.width);
    const StripColumns columns = {(strip.mirrored ? end - stop : begin + start) - left,
                                  stop - begin};

    const auto scaled = [&](int32_t value) {
        return static_cast<int32_t>(QelRound(static_cast<float>(value) * strip.layerScale));
    };
    fTileRect.left = begin;
    fTileRect.right = stop;
    fStripOffset = static_cast<int32_t>(static_cast<float>(strip.left) * strip.layerScale);
    fViewRect.left = scaled(fViewRect.left);
    fViewRect.right = scaled(fViewRect.right);
    fLayerScale = strip.layerScale;
    SetBase3DLayerSize({fLayerSize.height, scaled(fLayerSize.width)});
    return columns;
}

// ---- Where it stands

bool QelGLCamera::CameraInputsChanged(const QelCameraSetup& setup) const {
    return std::memcmp(&setup.cameraPosition, &fCameraPositionInput, sizeof(QelPositionBlock)) ||
           std::memcmp(&setup.objectPlacement.currentObjectPosition, &fObjectPositionInput,
                       sizeof(QelPositionBlock));
}

bool QelGLCamera::SetFromRenderState(const QelCameraSetup& setup) {
    constexpr float kSmallestFieldOfView = 0.1f, kLargestFieldOfView = 175;

    const bool changed = CameraInputsChanged(setup);
    fCameraPositionInput = setup.cameraPosition;
    fObjectPositionInput = setup.objectPlacement.currentObjectPosition;

    fOrthographic = setup.orthographic;
    fOrthographicScale = setup.orthographicScale;
    QEL_ASSERT(!fOrthographic || fOrthographicScale > 0);
    fFieldOfView = std::clamp(setup.fieldOfView, kSmallestFieldOfView, kLargestFieldOfView);
    fPixelAspectRatio = setup.pixelAspectRatio;
    fSceneUpAxis = setup.scene->upAxis;

    fSceneRange = MeasureDepth(setup, fObjectTransform, false);
    fClipRange = setup.groundInView ? MeasureDepth(setup, fObjectTransform, true) : fSceneRange;
    if (std::fabs(fClipRange.nearPlane - fClipRange.farPlane) < 1e-10f)
        QelLogPrint("Bad Near Far Plane %f %f ", fClipRange.nearPlane, fClipRange.farPlane);

    fCameraTransform = ToMatrix(setup.cameraPosition.position);
    fSkew = 0;
    UpdateMatrices();
    return changed;
}

void QelGLCamera::SetObjectTransform(const QelObjectPlacement& placement,
                                     const QelBoundingBox9& box) {
    ClearObjectTransform();
    const bool hasExtent = CountFlatAxes(box) <= 1;
    QEL_ASSERT(hasExtent, "The object's initial box has no extent");
    if (hasExtent) fObjectTransform = QelComputeObjectTransform(placement, box);
}

void QelGLCamera::SetViewRotation(float degrees) {
    fViewRotation = RotationAbout({0, 0, -1}, QelDegToRad(degrees));
    UpdateMatrices();
}

void QelGLCamera::FitDepth(const QelDepthInView& seen) {
    constexpr float kMargin = 0.01f;
    constexpr float kUsual = 16000;    // far plane over near
    constexpr float kDeepest = 256000; // farthest thing over near plane: it would flicker
    const float nearest = seen.Nearest(), farthest = seen.Farthest();
    if (!fSeesSpace || !(nearest <= farthest) || !std::isfinite(farthest - nearest)) return;
    const QelDepthRange usual = fClipRange;
    const float margin = kMargin * (fOrthographic ? farthest - nearest : farthest);
    fClipRange.farPlane = std::max(usual.farPlane, farthest + margin);
    if (fOrthographic)
        fClipRange.nearPlane = std::min(usual.nearPlane, nearest - margin);
    else if (nearest <= 0) // up to the eye
        fClipRange.nearPlane = std::min(usual.nearPlane, usual.farPlane / kUsual);
    else // lines are drawn a little before what they belong to
        fClipRange.nearPlane = std::max(std::clamp(usual.nearPlane, 0.5f * nearest, 0.7f * nearest),
                                        std::min(farthest, usual.farPlane) / kDeepest);
    UpdateMatrices();
}

QelGLCamera QelGLCamera::MakeOffsetViewCamera(float viewFactor, const QelRenderSettings& settings,
                                              float aspectFactor) const {
    const float percent = settings.eyeSeparation;
    const float separation = percent >= 0 && percent <= 100 ? percent / 100 : 0;
    const float convergence = std::clamp(settings.convergencePercent / 100, -1.0f, 1.0f);
    const float distance = std::max(fSceneRange.distance, fSceneRange.radius);

    float eyeOffset = separation * 0.5f * distance / 4 * viewFactor;
    // Coloured glasses keep the views apart badly, so these stay closer together.
    if (settings.stereoType == k3DStereoRedBlue) eyeOffset /= 2;

    QelGLCamera camera = *this;
    if (!fOrthographic) {
        // The views agree at the middle of the scene, or between there and the nearest or the
        // farthest distance at which the eyes can still bring them together.
        const float nearPlane = fSceneRange.nearPlane;
        const float nearPlaneHeight = 2 * std::tan(QelDegToRad(fFieldOfView) / 2) * nearPlane;
        QEL_ASSERT(nearPlaneHeight > 0);
        const float width = nearPlaneHeight * static_cast<float>(fLayerSize.width) /
                            static_cast<float>(std::max(fLayerSize.height, 1));
        const float a = nearPlane * distance / 4;
        const float b = 0.4f * width * distance;
        const float farthest = 7 * distance;
        // Wide views have no farthest distance.
        const float farLimit = a > b ? std::min(a * distance / (a - b), farthest) : farthest;
        const float nearLimit = a * distance / (a + b);
        const float agree = convergence > 0 ? distance + convergence * (farLimit - distance)
                                            : distance - convergence * (nearLimit - distance);
        camera.fSkew = eyeOffset / agree;
    }
    camera.fCameraTransform = fCameraTransform * QelSSEMatrix::Translation(eyeOffset, 0, 0);
    camera.fPixelAspectRatio = aspectFactor * fPixelAspectRatio;
    camera.UpdateMatrices();
    return camera;
}

QelGLCamera QelGLCamera::MakeRotatedCopy(float radians, float offset) const {
    QelGLCamera camera = *this;
    camera.fCameraTransform =
        fCameraTransform * QelSSEMatrix::Translation(offset, 0, 0) * RotationY(radians);
    camera.UpdateMatrices();
    return camera;
}

float QelGLCamera::GetDepthAtFraction(float fraction) const {
    return fSceneRange.nearPlane + fraction * (fSceneRange.farPlane - fSceneRange.nearPlane);
}

float QelGLCamera::GetPixelHeight(float distance) const {
    const float viewHeight =
        fOrthographic ? fOrthographicScale : 2 * std::tan(QelDegToRad(fFieldOfView) / 2) * distance;
    return viewHeight / static_cast<float>(std::max(fLayerSize.height, 1));
}

float4 QelGLCamera::GetEyePosition() const { return fEyeToWorld.columns[3]; }

float4 QelGLCamera::GetViewDirection(QelCameraSpace space) const {
    const float4 ahead = fOrthographic ? float4(0, 0, -1, 0) : float4(-fSkew, 0, -1, 0);
    const float4 direction = InverseOf(ToEye(space)) * ahead;
    return Normalized(float4(direction.x, direction.y, direction.z, 0), 0);
}

// ---- Matrices

QelGLCamera::Bounds QelGLCamera::ViewBounds() const {
    const float nearPlane = fClipRange.nearPlane;
    const float height = fOrthographic ? fOrthographicScale
                                       : 2 * std::tan(QelDegToRad(fFieldOfView) / 2) * nearPlane;
    const float width = height * fPixelAspectRatio * static_cast<float>(fLayerSize.width) /
                        static_cast<float>(fLayerSize.height);
    const float shift = fOrthographic ? 0 : -fSkew * nearPlane;
    return {shift - width / 2, shift + width / 2, -height / 2, height / 2};
}

std::optional<QelSSEMatrix> QelGLCamera::Projection(const Bounds& bounds) const {
    const QelViewVolume volume = {bounds.left, bounds.right,         bounds.bottom,
                                  bounds.top,  fClipRange.nearPlane, fClipRange.farPlane};
    return fOrthographic ? OrthographicProjection(volume) : PerspectiveProjection(volume);
}

void QelGLCamera::UpdateMatrices() {
    fView = fViewRotation * InverseOf(fCameraTransform);
    fEyeToWorld = InverseOf(fView);
    std::optional<QelSSEMatrix> projection;
    if (fLayerSize.width > 0 && fLayerSize.height > 0) projection = Projection(ViewBounds());
    fProjection = projection.value_or(QelSSEMatrix::Identity());
    // What can't be computed was replaced by the identity, which no pass would notice.
    const QelPositionRecord& position = fCameraPositionInput.position;
    fSeesSpace = projection && !QEL_BAD_FLOAT(position.x + position.y + position.z +
                                              position.xAngle + position.yAngle + position.zAngle);
}

QelSSEMatrix QelGLCamera::GetProjectionMatrix(QelViewPart part) const {
    if (part == QelViewPart::kWholeView) return fProjection;
    // The tile is drawn upside down, so that the pixels are read back with their first row first.
    const Bounds view = ViewBounds();
    const float4 tile = GetTileFractions(part);
    const Bounds seen = {
        std::lerp(view.left, view.right, tile.x), std::lerp(view.left, view.right, tile.z),
        std::lerp(view.bottom, view.top, tile.w), std::lerp(view.bottom, view.top, tile.y)};
    return Projection(seen).value_or(QelSSEMatrix::Identity());
}

QelSSEMatrix QelGLCamera::ToEye(QelCameraSpace space) const {
    if (space == QelCameraSpace::kEye) return QelSSEMatrix::Identity();
    return space == QelCameraSpace::kWorld ? fView : fView * fObjectTransform;
}

QelSSEMatrix QelGLCamera::GetInverseRotation() const {
    return InverseOf(WithoutTranslation(fView));
}

QelSSEMatrix QelGLCamera::GetReflectionTextureMatrix(const QelSSEMatrix& orientation) const {
    return QelComputeReflectionTextureMatrix(fView, orientation);
}

QelSSEMatrix QelGLCamera::GetTextureMatrix() const {
    return QelComputeUpReflectionTextureMatrix(fView, fSceneUpAxis);
}

std::optional<QelSSEMatrix> QelGLCamera::GetNormalizedUnprojectionMatrix(
    QelCameraSpace space) const {
    QelSSEMatrix toFractions = QelSSEMatrix::Scaling(0.5f, 0.5f, 0.5f);
    toFractions.columns[3] = float4(0.5f, 0.5f, 0.5f, 1);
    const auto inverse = InverseInDouble(toFractions * fProjection * ToEye(space));
    if (fSeesSpace && inverse) return inverse;
    QelLogPrint("ERROR! GetNormalizedUnprojectionMatrix() MVP matrix is not invertable!\n");
    return std::nullopt;
}

// ---- Points

float4 QelGLCamera::ProjectPoint(const QelVector3& point, QelCameraSpace space) const {
    const Double4 clip =
        Transform(fProjection, Transform(ToEye(space), {point.x, point.y, point.z, 1}));
    const double w = clip[3];
    if (w == 0) return float4(0.0f);
    const double x = fLayerSize.width * (clip[0] / w + 1) / 2;
    const double y = fLayerSize.height * (clip[1] / w + 1) / 2;
    return float4(static_cast<float>(x), static_cast<float>(fLayerSize.height - 1 - y),
                  static_cast<float>((clip[2] / w + 1) / 2), static_cast<float>(w));
}

float4 QelGLCamera::UnprojectViewportPoint(float x, float y, float depth, QelViewPart part) const {
    const Double4 clip = {2.0 * x - 1, 2.0 * y - 1, 2.0 * depth - 1, 1};
    const Double4 eye = Transform(InverseOf(GetProjectionMatrix(part)), clip);
    const Double4 world = Transform(fEyeToWorld, eye);
    if (world[3] == 0) return float4(0, 0, 0, 1);
    return float4(static_cast<float>(world[0] / world[3]), static_cast<float>(world[1] / world[3]),
                  static_cast<float>(world[2] / world[3]), 1);
}

std::optional<QelFrustum> QelGLCamera::BuildFrustum(QelViewPart part) const {
    const float4 window = GetTileFractions(part);
    const auto frustum = MakeFrustum(GetMVPMatrix(), {window.x, window.y, window.z, window.w});
    if (fSeesSpace && frustum) return frustum;
    QelLogPrint("The camera has no view volume.\nModelview Matrix:\n");
    QelLogMatrix(fView.Data());
    QelLogPrint("Projection Matrix:\n");
    QelLogMatrix(fProjection.Data());
    return std::nullopt;
}

// ---- OpenGL

void QelGLCamera::LoadProjection(QelViewPart part) const {
    glMatrixMode(GL_TEXTURE);
    glLoadIdentity();
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixf(GetProjectionMatrix(part).Data());
    glMatrixMode(GL_MODELVIEW);
    glLoadMatrixf(fView.Data());
}
