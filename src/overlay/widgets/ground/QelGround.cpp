#include "overlay/widgets/ground/QelGround.h"

#include "base/QelAssert.h"
#include "gl/camera/QelGLCamera.h"
#include "math/QelUnits.h"
#include "math/QelVector.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "records/print/QelPrintSettings.h"

std::optional<QelGround> QelFindGround(const QelGLCamera& camera, const QelScene& scene,
                                       const QelRenderState& state, const QelPrintSettings* print) {
    constexpr double kSmallestScale = 1e-12;
    const QelDocumentScaleRecord& scale = state.documentScale;
    const bool oneUnit = scale.unit == kQelUnitInches || scale.unit == kQelUnitCentimetres;
    const double density = state.resolution / 25.4;
    const double millimetres =
        (oneUnit ? 1 : 10) * QelUnitConversionFactor(kQelUnitMillimetres, scale.unit, &density);
    const bool usable = millimetres >= 1e-16 && scale.scale >= kSmallestScale;
    QEL_ASSERT(usable, "Something bad with units, ground plane no render.");
    if (!usable) return std::nullopt;

    const bool printing = print && print->PrintVolume.x > 0, zUp = scene.upAxis == kQelZUp;
    const QelBoundingBox9& box = printing ? scene.globalBoundingBox : state.initialBoundingBox;
    QelGround ground = {};
    ground.origin = float4((box.xMin + box.xMax) / 2, zUp ? (box.yMin + box.yMax) / 2 : box.yMin,
                           zUp ? box.zMin : (box.zMin + box.zMax) / 2, 1);
    ground.normal = zUp ? float4(0, 0, 1, 0) : float4(0, 1, 0, 0);
    ground.v = zUp ? 1 : 2;
    ground.cell = static_cast<float>(millimetres / scale.scale);
    ground.tick = scale.unit == kQelUnitInches ? 0.125f : 0.1f;
    if (printing) {
        const QelVector3 size = print->PrintVolume * static_cast<float>(1 / scale.scale);
        ground.volume = zUp ? size : QelVector3{size.x, size.z, size.y};
        ground.showsVolume = print->showBuildVolume;
    }
    ground.below = Dot3(camera.GetEyePosition() - ground.origin, ground.normal) <= 0;
    return ground;
}

QelBoundingBox9 QelBuildVolumeBox(const QelGround& ground, const QelVector3& factors) {
    // A little below the middle, so that box and plate don't flicker through each other.
    constexpr float kMiddle = 0.495f;
    const float height = Dot3(ToDirection(ground.volume), ground.normal);
    const QelVector3 middle = ToVector3(ground.origin + ground.normal * (kMiddle * height));
    const QelVector3 half = ground.volume * factors * 0.5f, low = middle - half,
                     high = middle + half;
    return {low.x, high.x, middle.x, low.y, high.y, middle.y, low.z, high.z, middle.z};
}
