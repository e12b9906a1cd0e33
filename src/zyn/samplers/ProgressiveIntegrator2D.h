#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

struct Ray;
struct RayPacket4;

// Returns one sample per call. At any time, a pixel's samples so far cover the unit square evenly,
// in a different order for each pixel and integrator.
class ProgressiveIntegrator2D {
public:
    ProgressiveIntegrator2D();

    // The sample for the path at its present length.
    float sample1DForRay(const Ray& ray) const;
    float2 sample2DForRay(const Ray& ray) const;

    // The same for the camera rays that a packet is about to get: for all four, and for one.
    float4 sample1DForPacket(const RayPacket4& packet) const;
    float2 sample2DForPacket(const RayPacket4& packet, uint32_t ray) const;

private:
    // Each bounce of a path has a different seed, since the samples would be correlated otherwise.
    template <class Word>
    Word seedOf(uint32_t x, uint32_t y, Word lane, uint32_t bounce) const;

    const uint32_t mnSeed;
};

} // namespace ZYN
