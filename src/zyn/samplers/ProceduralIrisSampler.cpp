/*
 * Gives the brightness of a polygonal lens opening at a point of the unit square. The constructor
 * reduces the shape to side normals and one distance, against which getValue tests the point;
 * prepare sizes the grid before the values and tables are computed for it.
 */
#include "zyn/samplers/ProceduralIrisSampler.h"

namespace ZYN {

static constexpr float kCornerRadius = 0.49f;
static constexpr int32_t kGridSize = 512;

ProceduralIrisSampler::ProceduralIrisSampler(float falloffSigma, int32_t bladeCount,
                                             float bladeRotation)
    : mfFalloffSigma(falloffSigma),
      mfApothem(kCornerRadius * std::cos(kPi / static_cast<float>(bladeCount))) {
    // With no normals, getValue cuts nothing off.
    if (bladeCount <= 2) return;
    for (int32_t i = 0; i < bladeCount; ++i) {
        const float angle = (static_cast<float>(i) + bladeRotation) * 2 * kPi / bladeCount;
        mNormals.push_back({std::sin(angle), -std::cos(angle)});
    }
}

void ProceduralIrisSampler::prepare() {
    setSize(kGridSize, kGridSize);
    computeValues();
    computeIntegralTables();
}

float ProceduralIrisSampler::getValue(float u, float v) const {
    const float2 fromCentre = {u - 0.5f, v - 0.5f};
    for (const float2& normal : mNormals)
        if (fromCentre.x * normal.x + fromCentre.y * normal.y > mfApothem) return 0;

    const float squared = fromCentre.x * fromCentre.x + fromCentre.y * fromCentre.y;
    if (squared >= 0.25f || mfFalloffSigma <= 1e-6f) return 1;
    // With a sigma of 0.4, a corner at 0.49 gets exp(-0.2401 / 0.32), about 0.47.
    return std::exp(-squared / (2 * mfFalloffSigma * mfFalloffSigma));
}

} // namespace ZYN
