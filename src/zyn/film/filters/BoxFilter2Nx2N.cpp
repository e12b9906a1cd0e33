#include "zyn/film/filters/BoxFilter2Nx2N.h"

namespace ZYN {

BoxFilter2Nx2N::BoxFilter2Nx2N(int32_t cells)
    : GridFilter({.mSampleX = float4(0.25f, 0.75f, 0.25f, 0.75f) / float4(cells),
                  .mSampleY = float4(0.25f, 0.25f, 0.75f, 0.75f) / float4(cells),
                  .mnAcross = cells,
                  .mnDown = cells,
                  .mnSpare = cells > 1}) {}

void BoxFilter2Nx2N::addPacket4(int32_t, int32_t, const RayPacket4& packet, int, int) {
    const float share = 1.0f / (mGrid.mnAcross * mGrid.mnDown);
    mPixels[indexOf(packet)] += meanRGBA(packet) * share;
}

} // namespace ZYN
