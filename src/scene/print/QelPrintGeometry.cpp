#include "scene/print/QelPrintGeometry.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/views/QelScenePlacement.h"
#include "scene/print/QelPrintJob.h"

namespace {

constexpr float kMicronsPerMM = 1000;

// Used if the settings don't give a voxel size.
constexpr float kFallbackVoxelSize = 1;

// False, with a report, if the quotient would be meaningless.
bool Divide(float dividend, float divisor, float* quotient) {
    const bool divisible = std::fabs(divisor) >= 1e-12f;
    QEL_ASSERT(divisible, "Division by Zero (Bad PrintSettings Data?)");
    if (divisible) *quotient = dividend / divisor;
    return divisible;
}

// In micrometres, over all materials that the model's colours use.
int32_t LargestWallThickness(const QelPrintSettings& settings) {
    int32_t largest = 0;
    for (const int32_t index : settings.selectedMaterials) {
        if (index < 0) continue;
        const QelPrintMaterial* material = QelGetListItem(index, settings.Materials);
        if (!material) continue;
        const int walls =
            std::min<uint32_t>(material->wallThicknessCount, kQelPrintMaxWallThicknesses);
        for (int wall = 0; wall < walls; ++wall)
            largest = std::max(largest, material->MinimumWallThickness[wall].thickness);
    }
    return largest;
}

} // namespace

// The conversion instruction has a fixed result for values out of range; a cast would be undefined.
int32_t QelMMToMicrons(float millimetres) {
    return _mm_cvttss_si32(_mm_set_ss(millimetres * kMicronsPerMM));
}

int32_t QelMMToMicronsWide(float millimetres) {
    return static_cast<int32_t>(_mm_cvttss_si64(_mm_set_ss(millimetres * kMicronsPerMM)));
}

float QelPrintSettingsGetRepairVoxelSize(const QelPrintSettings& settings, int quality) {
    const bool isQuality = quality >= 0 && quality < kQelPrintQualities;
    QEL_ASSERT(isQuality, "Invalid 3D Print quality index! ", quality);
    if (!isQuality) return kFallbackVoxelSize;

    constexpr float kVoxelsPerCell[kQelPrintQualities] = {0.75f, 1.25f, 3.0f};
    const QelVector3& resolution = settings.PrinterResolution;
    const float finest =
        std::max({resolution.x, resolution.y, resolution.z}) / kVoxelsPerCell[quality];

    constexpr float kMargin = 1.1f;
    const float size = std::max(0.0f, settings.modelSize.x * kMargin);

    // Grids have 2^(level + 2) cells along the model.
    const float cells = std::min(0x1p30f, std::ceil(size * finest));
    const uint32_t level = QelLog2Int(QelNextPowerOfTwoMin32(static_cast<int>(cells))) - 2;
    const QelPrintQualityMesh& mesh = settings.qualityMesh[quality];
    float cellsPerMM = finest;
    if (level > mesh.MeshRepairResolution || level < mesh.MinMeshRepairResolution) {
        const uint32_t allowed = level > mesh.MeshRepairResolution ? mesh.MeshRepairResolution
                                                                   : mesh.MinMeshRepairResolution;
        if (!Divide(std::exp2(allowed + 2.0f), size, &cellsPerMM)) return kFallbackVoxelSize;
    }
    float voxelSize = kFallbackVoxelSize;
    Divide(1, cellsPerMM, &voxelSize);
    return voxelSize;
}

bool QelPrintSettingsIsModelTooSmall(const QelBoundingBox9& box, float scale,
                                     const QelPrintSettings& settings) {
    const QelVector3 extent = Extent(box);
    const float size = std::max({extent.x, extent.y, extent.z}) * scale;
    if (settings.PrinterType == 0) {
        constexpr float kFewestNozzleWidths = 10;
        return size / (settings.NozzleThickness / kMicronsPerMM) < kFewestNozzleWidths;
    }
    constexpr float kFewestWalls = 5;
    const float wall = LargestWallThickness(settings) / kMicronsPerMM;
    return wall > 0 && size / wall < kFewestWalls;
}

QelVector3 QelPrintSettingsGetVolumeForUpAxis(const QelPrintSettings& settings, uint32_t upAxis) {
    return QelApplySceneUpDirection(settings.PrintVolume, upAxis);
}
