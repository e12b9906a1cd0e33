/*
 * Computes samples from the ray alone: pixel, lane and bounce are hashed into the seed of a Sobol
 * sequence, and the pass is the index in it. Nothing advances between calls, so the same ray state
 * gives the same sample again.
 */
#include "zyn/samplers/ProgressiveIntegrator2D.h"

#include "zyn/core/Random.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/RayPacket4.h"
#include "zyn/samplers/SobolSequence.h"

namespace ZYN {

ProgressiveIntegrator2D::ProgressiveIntegrator2D()
    : mnSeed(hashNumbers(static_cast<uint32_t>(Random15()), static_cast<uint32_t>(Random15()))) {}

template <class Word>
Word ProgressiveIntegrator2D::seedOf(uint32_t x, uint32_t y, Word lane, uint32_t bounce) const {
    // Lanes below 4 keep neighbouring pixels apart: x = 5 and lane 2 give 22. `Word{} +` spreads a
    // plain number over all four elements of a uint4.
    return hashNumbers(hashNumbers(4 * x + lane, Word{} + y), Word{} + mnSeed + bounce);
}

float ProgressiveIntegrator2D::sample1DForRay(const Ray& ray) const {
    return SobolSequence(seedOf(ray.mnPixelX, ray.mnPixelY, ray.mnLane, ray.getBounces()))
        .sample1D(ray.mnPass);
}

// Its x equals the result of sample1DForRay for the same ray, since seed and index agree.
float2 ProgressiveIntegrator2D::sample2DForRay(const Ray& ray) const {
    return SobolSequence(seedOf(ray.mnPixelX, ray.mnPixelY, ray.mnLane, ray.getBounces()))
        .sample2D(ray.mnPass);
}

float4 ProgressiveIntegrator2D::sample1DForPacket(const RayPacket4& packet) const {
    uint4 pixels, samples;
    for (uint32_t ray = 0; ray < 4; ++ray) {
        pixels[ray] = packet.pixelOf(ray);
        samples[ray] = packet.sampleOf(ray);
    }
    return SobolSequence(seedOf(packet.mnBlockX, packet.mnBlockY, pixels, 0)).sample1D(samples);
}

float2 ProgressiveIntegrator2D::sample2DForPacket(const RayPacket4& packet, uint32_t ray) const {
    return SobolSequence(seedOf(packet.mnBlockX, packet.mnBlockY, packet.pixelOf(ray), 0))
        .sample2D(packet.sampleOf(ray));
}

} // namespace ZYN
