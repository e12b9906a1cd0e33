#include "math/views/QelScenePlacement.h"

#include <cmath>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "records/print/QelPrintSettings.h"

namespace {

constexpr double kSmallestDocumentScale = 1e-12;

// The width of the printed line over its thickness. None if the job's quality isn't usable.
std::optional<float> GetLayerStretch(const QelPrintSettings& printSettings) {
    const int32_t quality = printSettings.printQuality;
    if (!QEL_ASSERT(quality >= 0 && quality < kQelPrintQualities, "Unknown print quality", quality))
        return std::nullopt;
    const auto width = static_cast<uint32_t>(printSettings.qualityMotion[quality].ExtrusionWidth);
    const auto thickness = static_cast<uint32_t>(printSettings.qualityMesh[quality].LayerThickness);
    if (!QEL_ASSERT(thickness > 0, "The print quality has layers without thickness"))
        return std::nullopt;
    return static_cast<float>(double(width)) / static_cast<float>(double(thickness));
}

// The index of the upward axis. Any unknown axis counts as z.
int UpAxisOf(const QelScene& scene) { return scene.upAxis == kQelYUp ? 1 : 2; }

} // namespace

QelBoundingBox9 QelGetReferenceBoundingBox(const QelRenderState& renderState,
                                           const QelScene* scene) {
    if (!scene) return renderState.initialBoundingBox;
    QelBoundingBox9 box = scene->globalBoundingBox;
    box.xCentre = (box.xMin + box.xMax) * 0.5f;
    box.yCentre = (box.yMin + box.yMax) * 0.5f;
    box.zCentre = (box.zMin + box.zMax) * 0.5f;
    return box;
}

QelGroundPlane QelGetGroundPlane(const QelRenderState& renderState, const QelScene& scene,
                                 bool lower) {
    constexpr float kLowering = 0.002f; // of the diagonal
    const QelBoundingBox9 box = QelGetReferenceBoundingBox(renderState, &scene);
    const int up = UpAxisOf(scene);

    QelGroundPlane ground = {ToPoint(Centre(box)), float4(0.0f)};
    ground.point[up] = up == 1 ? box.yMin : box.zMin;
    ground.normal[up] = 1;
    if (lower) ground.point[up] -= kLowering * Length(Extent(box));
    return ground;
}

bool QelIsCameraBelowGroundPlane(const QelRenderState& renderState, const QelScene& scene,
                                 bool lower) {
    const QelGroundPlane ground = QelGetGroundPlane(renderState, scene, lower);
    const QelPositionRecord& camera = renderState.currentCameraPosition.position;
    return Dot3(ground.normal, float4(camera.x, camera.y, camera.z, 1) - ground.point) <= 0;
}

QelVector3 QelApplySceneUpDirection(const QelVector3& size, uint32_t upAxis) {
    QEL_ASSERT(upAxis == kQelYUp || upAxis == kQelZUp, "The scene has an unknown up axis", upAxis);
    return upAxis == kQelYUp ? QelVector3{size.x, size.z, size.y} : size;
}

std::optional<QelBuildVolume> QelComputeBuildVolume(const QelRenderState& renderState,
                                                    const QelScene& scene,
                                                    const QelPrintSettings& printSettings) {
    constexpr float kSmallestSize = 0.1f;                                                      // mm
    const QelVector3 size = QelApplySceneUpDirection(printSettings.PrintVolume, scene.upAxis); // mm
    const float documentScale = static_cast<float>(renderState.documentScale.scale);
    if (!QEL_ASSERT(size.x >= kSmallestSize, "The print volume has no width", size.x) ||
        !QEL_ASSERT(size.y >= kSmallestSize, "The print volume has no depth", size.y) ||
        !QEL_ASSERT(size.z >= kSmallestSize, "The print volume has no height", size.z) ||
        !QEL_ASSERT(documentScale >= kSmallestDocumentScale,
                    "The document scale is too small for a build volume", documentScale))
        return std::nullopt;

    // Centred under the scene, standing on its lowest point.
    const int up = UpAxisOf(scene);
    const QelVector3 extent = size / documentScale;
    const QelGroundPlane ground = QelGetGroundPlane(renderState, scene, false);
    QelVector3 min = ToVector3(ground.point) - 0.5f * extent;
    min[up] = ground.point[up];
    const QelVector3 max = min + extent, centre = 0.5f * (min + max);
    QelBuildVolume volume = {
        QelSSEMatrix::Identity(),
        {min.x, max.x, centre.x, min.y, max.y, centre.y, min.z, max.z, centre.z}};

    if (const std::optional<float> stretch = GetLayerStretch(printSettings)) {
        QelVector3 toCentre = 0.5f * extent; // the printer's origin is the middle of its platform
        toCentre[up] = 0;
        volume.fromPrinter = Scaling({1, *stretch, 1}) * Translation(toCentre) * Translation(min) *
                             Scaling({1 / documentScale, 1 / documentScale, 1 / documentScale});
    }
    return volume;
}

QelSSEMatrix QelWorldToNormalizedUnitBBoxMatrix(const QelBoundingBox9* box,
                                                const double* documentScale) {
    constexpr float kFlat = 1e-16f;
    // The unit space is slightly tilted against the world.
    const QelSSEMatrix tilt = ToMatrix(QelPositionRecord{0, 0, 0, 3.6f, -3.6f, -3.6f});
    if (!box) return tilt;

    const QelVector3 min = {box->xMin, box->yMin, box->zMin}, extent = Extent(*box);
    QelSSEMatrix normalize = QelSSEMatrix::Identity();
    for (int axis = 0; axis < 3; ++axis) {
        const bool flat = !(extent[axis] > kFlat);
        normalize.columns[axis][axis] = flat ? 0 : 1 / extent[axis];
        normalize.columns[3][axis] = flat ? 0.5f : -min[axis] / extent[axis];
    }
    if (!documentScale || !(*documentScale > kSmallestDocumentScale)) return tilt * normalize;
    return tilt * Scaling(static_cast<float>(*documentScale / 10) * extent) * normalize;
}
