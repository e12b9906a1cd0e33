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

    // The same for a camera ray that a packet is about to get.
    float sample1DForPacket(const RayPacket4& packet, uint32_t ray) const;
    float2 sample2DForPacket(const RayPacket4& packet, uint32_t ray) const;

private:
    // Each bounce of a path has a different seed, since the samples would be correlated otherwise.
    uint32_t seedOf(uint32_t x, uint32_t y, uint32_t lane, uint32_t bounce) const;

    const uint32_t mnSeed;
};

} // namespace ZYN
