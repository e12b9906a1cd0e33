#include "scene/settings/QelCrossSection.h"

#include <cmath>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/views/QelViewMatrices.h"

namespace {

bool HasPlane(const QelClipPlaneSettings& settings) {
    constexpr int kAlignments = 3;
    return settings.alignment < kAlignments && std::isfinite(settings.offsetPercent) &&
           std::isfinite(settings.tiltA) && std::isfinite(settings.tiltB) &&
           std::isfinite(settings.planeOpacity);
}

} // namespace

std::optional<float4> QelGetCrossSectionPlane(const QelRenderState& state) {
    if (!state.clipPlane.enabled) return std::nullopt;
    constexpr float4 kAcross = float4(1, 0, 0, 0);
    if (!HasPlane(state.clipPlane)) return kAcross;
    const auto section = QelComputeCrossSection(state.clipPlane, state.initialBoundingBox);
    return section ? section->plane : kAcross;
}

float QelGetCutMargin(const QelRenderState& state) {
    return 1e-5f * Length(Extent(state.initialBoundingBox));
}

float QelGetCutLineWidth(const QelRenderSettings& settings) {
    constexpr float kWidest = 32;
    return settings.lineWidth > 0 && settings.lineWidth <= kWidest ? settings.lineWidth : 1;
}

QelClipPlaneSettings QelLastCrossSection::Correct(const QelClipPlaneSettings& settings) {
    if (QEL_ASSERT(HasPlane(settings), "The settings of the cross-section give no plane"))
        return fLast = settings;
    QelClipPlaneSettings corrected = settings;
    corrected.offsetPercent = fLast.offsetPercent;
    corrected.tiltA = fLast.tiltA;
    corrected.tiltB = fLast.tiltB;
    corrected.planeOpacity = fLast.planeOpacity;
    corrected.alignment = fLast.alignment;
    return corrected;
}

float4 QelTransformPlane(const float4& plane, const QelSSEMatrix& toOldSpace) {
    const float4* columns = toOldSpace.columns;
    return float4(Dot4(columns[0], plane), Dot4(columns[1], plane), Dot4(columns[2], plane),
                  Dot4(columns[3], plane));
}
