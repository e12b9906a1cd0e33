#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

struct Ray;
struct RayPacket4;

// Gives one sample for each call. The successive samples of a pixel cover the unit square evenly at
// every moment, in an order of their own for each pixel and each integrator.
class ProgressiveIntegrator2D {
public:
    ProgressiveIntegrator2D();

    // The sample that belongs to the path at its present length.
    float sample1DForRay(const Ray& ray) const;
    float2 sample2DForRay(const Ray& ray) const;

    // The same for the camera ray that a packet is about to get.
    float sample1DForPacket(const RayPacket4& packet, uint32_t ray) const;
    float2 sample2DForPacket(const RayPacket4& packet, uint32_t ray) const;

private:
    // Different bounces of a path have different seeds: their samples would be correlated
    // otherwise.
    uint32_t seedOf(uint32_t x, uint32_t y, uint32_t lane, uint32_t bounce) const;

    const uint32_t mnSeed;
};

} // namespace ZYN
