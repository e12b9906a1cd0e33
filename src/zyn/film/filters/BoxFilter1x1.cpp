#include "zyn/film/filters/BoxFilter1x1.h"

namespace ZYN {

BoxFilter1x1::BoxFilter1x1()
    : GridFilter({.mSampleX = {0.5f, 1.5f, 0.5f, 1.5f},
                  .mSampleY = {0.5f, 0.5f, 1.5f, 1.5f},
                  .mnSpan = 2}) {}

void BoxFilter1x1::addPacket4(int32_t, int32_t, const RayPacket4& packet, int, int) {
    float4* const first = &mPixels[indexOf(packet)];
    for (int i = 0; i < 4; ++i)
        first[i / 2 * kRowPixels + i % 2] = packet.mResults[i].toRGBA();
}

} // namespace ZYN
