#include "math/QelScenePlacement.h"

#include <cmath>

#include "base/QelAssert.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/matrix/QelViewMatrices.h"
#include "math/shapes/QelFrustum.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "records/print/QelPrintSettings.h"

namespace {

constexpr double kSmallestDocumentScale = 1e-12;

// How much wider than thick the printed line is. False when the job's quality can't be used.
bool GetLayerStretch(const QelPrintSettings& printSettings, float* stretch) {
    const int32_t quality = printSettings.printQuality;
    if (quality < 0 || quality >= kQelPrintQualities) {
        QEL_ASSERT(false, "Unknown print quality");
        return false;
    }
    const auto width = static_cast<uint32_t>(printSettings.qualityMotion[quality].ExtrusionWidth);
    const auto thickness = static_cast<uint32_t>(printSettings.qualityMesh[quality].LayerThickness);
    if (thickness == 0) {
        QEL_ASSERT(false, "The print quality has layers without thickness");
        return false;
    }
    *stretch = static_cast<float>(double(width)) / static_cast<float>(double(thickness));
    return true;
}

} // namespace

const QelBoundingBox9* QelGetReferenceBoundingBox(const QelRenderState& renderState,
                                                  const QelScene* scene, bool useScene) {
    static QelBoundingBox9 reference;
    reference = renderState.initialBoundingBox;
    if (useScene && scene) {
        reference = scene->globalBoundingBox;
        reference.xCentre = (reference.xMin + reference.xMax) * 0.5f;
        reference.yCentre = (reference.yMin + reference.yMax) * 0.5f;
        reference.zCentre = (reference.zMin + reference.zMax) * 0.5f;
    }
    return &reference;
}

void QelGetGroundPlane(float4* point, float4* normal, const QelRenderState& renderState,
                       const QelScene& scene, bool lower) {
    constexpr float kLowering = 0.002f; // of the diagonal
    QelSSEBoundingBox box;
    box.SetFromBBox9(*QelGetReferenceBoundingBox(renderState, &scene, true));
    const int up = scene.upAxis == kQelZUp ? 2 : 1;

    *point = box.centre;
    (*point)[up] = box.min[up];
    *normal = float4(0.0f);
    (*normal)[up] = 1;
    if (lower) {
        const float4 diagonal = box.max - box.min;
        (*point)[up] -= kLowering * std::sqrt(Dot3(diagonal, diagonal));
    }
}

bool QelIsCameraBelowGroundPlane(const QelRenderState& renderState, const QelScene& scene,
                                 bool lower) {
    float4 point, normal, plane;
    QelGetGroundPlane(&point, &normal, renderState, scene, lower);
    QelSSEPlaneFromPointNormal(&plane, point, normal);
    const QelPositionRecord& camera = renderState.currentCameraPosition.position;
    return QelPlaneDistance(plane, float4(camera.x, camera.y, camera.z, 1)) <= 0;
}

void QelApplySceneUpDirection(float4* out, const QelVector3& size, uint32_t upAxis) {
    QEL_ASSERT(upAxis == kQelYUp || upAxis == kQelZUp, "Unrecognized Scene Up Direction!");
    *out =
        upAxis == kQelYUp ? float4(size.x, size.z, size.y, 0) : float4(size.x, size.y, size.z, 0);
}

void QelComputeBuildVolumeBox(QelSSEMatrix* out, QelBoundingBox9* outBox,
                              const QelRenderState& renderState, const QelScene& scene,
                              const QelPrintSettings& printSettings) {
    constexpr float kSmallestSize = 0.1f; // mm
    constexpr const char* kTooSmall[3] = {"MM x size too small", "MM y size too small",
                                          "MM z size too small"};
    *out = QelSSEMatrix::Identity();

    float4 size; // mm
    QelApplySceneUpDirection(&size, printSettings.PrintVolume, scene.upAxis);
    for (int axis = 0; axis < 3; ++axis) {
        if (size[axis] >= kSmallestSize) continue;
        QEL_ASSERT(false, kTooSmall[axis]);
        return;
    }
    const float documentScale = static_cast<float>(renderState.documentScale.scale);
    if (!(documentScale >= kSmallestDocumentScale)) {
        QEL_ASSERT(false, "Something bad with units, Build Volume Bounding Box no render.");
        return;
    }

    // Centred under the scene, standing on its lowest point. Any unknown axis counts as z.
    QEL_ASSERT(scene.upAxis == kQelYUp || scene.upAxis == kQelZUp, "Unrecognized Upness!!!");
    const int up = scene.upAxis == kQelYUp ? 1 : 2;
    const float4 extent = size * (1 / documentScale);
    QelSSEBoundingBox volume;
    volume.SetFromBBox9(*QelGetReferenceBoundingBox(renderState, &scene, true));
    const float lowest = volume.min[up];
    volume.min = volume.centre - extent * 0.5f;
    volume.min[up] = lowest;
    volume.max = volume.min + extent;
    volume.UpdateCorners();
    if (outBox) volume.ToBBox9(outBox);

    float stretch;
    if (!GetLayerStretch(printSettings, &stretch)) return;
    float4 toCentre = extent * 0.5f; // the printer's origin is the middle of its platform
    toCentre[up] = 0;
    QelSSEMatrixMultiply(out, QelSSEMatrix::Scaling(1, stretch, 1),
                         QelSSEMatrix::Translation(toCentre.x, toCentre.y, toCentre.z),
                         QelSSEMatrix::Translation(volume.min.x, volume.min.y, volume.min.z),
                         QelSSEMatrix::Scaling(extent.x, extent.y, extent.z),
                         QelSSEMatrix::Scaling(1 / size.x, 1 / size.y, 1 / size.z));
}

void QelWorldToNormalizedUnitBBoxMatrix(QelSSEMatrix* out, const QelBoundingBox9* box,
                                        const double* documentScale) {
    constexpr float kFlat = 1e-16f;
    // The unit space stands slightly askew to the world.
    constexpr QelPositionRecord kTilt = {0, 0, 0, 3.6f, -3.6f, -3.6f};

    QelSSEMatrix normalize = QelSSEMatrix::Identity(), resize = QelSSEMatrix::Identity();
    if (box) {
        const float4 min(box->xMin, box->yMin, box->zMin, 0);
        const float4 extent = float4(box->xMax, box->yMax, box->zMax, 0) - min;
        for (int axis = 0; axis < 3; ++axis) {
            const bool flat = !(extent[axis] > kFlat);
            normalize.columns[axis][axis] = flat ? 0 : 1 / extent[axis];
            normalize.columns[3][axis] = flat ? 0.5f : -min[axis] / extent[axis];
        }
        if (documentScale && *documentScale > kSmallestDocumentScale) {
            const float4 scale = extent * static_cast<float>(*documentScale / 10);
            resize = QelSSEMatrix::Scaling(scale.x, scale.y, scale.z);
        }
    }

    QelSSEMatrix tilt;
    QelSSEMatrixFromPosition(&tilt, kTilt);
    QelSSEMatrixMultiply(out, tilt, resize, normalize);
}
