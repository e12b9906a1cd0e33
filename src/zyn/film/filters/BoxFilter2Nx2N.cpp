/*
 * Sums the samples of each pixel, with colours multiplied by their opacity, and turns the sums
 * into averages once the tile's last packet is in.
 */
#include "zyn/film/filters/BoxFilter2Nx2N.h"

namespace ZYN {

BoxFilter2Nx2N::BoxFilter2Nx2N(int32_t cells)
    : GridFilter({.mSampleX = float4(0.25f, 0.75f, 0.25f, 0.75f) / float4(cells),
                  .mSampleY = float4(0.25f, 0.25f, 0.75f, 0.75f) / float4(cells),
                  .mnAcross = cells,
                  .mnDown = cells,
                  .mnSpare = cells > 1}) {}

void BoxFilter2Nx2N::addPacket4(int32_t x, int32_t y, const RayPacket4& packet, int, int) {
    for (const ShadedColor& result : packet.mResults) {
        const float alpha = result.meanOpacity();
        float4 value = result.mColor * alpha;
        value.w = alpha;
        mPixels[indexOf(x, y)] += value;
    }
}

// Weights colours by their opacity.
void BoxFilter2Nx2N::normalise() {
    const float samples = 4.0f * mGrid.mnAcross * mGrid.mnDown;
    for (float4& pixel : mPixels) {
        const float alpha = pixel.w;
        // Dividing by the summed alpha keeps transparent samples from darkening the colour: one
        // opaque red sample among four gives full red with alpha 0.25.
        if (alpha > 0) pixel = pixel / float4(alpha);
        pixel.w = alpha / samples;
    }
}

} // namespace ZYN
