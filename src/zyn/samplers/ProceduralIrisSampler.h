#pragma once

#include "zyn/samplers/AreaSampler.h"

namespace ZYN {

// The aperture of a lens: a regular polygon in the unit square that gets darker towards its
// corners.
class ProceduralIrisSampler final : public AreaSampler {
public:
    // The falloff is the width of a Gaussian, in units of the square. Two blades or fewer don't
    // form a polygon; the rotation is in units of the angle between two blades.
    explicit ProceduralIrisSampler(float falloffSigma = 0.4f, int32_t bladeCount = 7,
                                   float bladeRotation = 0.125f);

    // Builds everything needed for sampling.
    void prepare();

    float getValue(float u, float v) const override;

private:
    float mfFalloffSigma;
    float mfApothem;              // from the centre to the middle of each side
    std::vector<float2> mNormals; // of the polygon's sides, outwards
};

} // namespace ZYN
