/*
 * Stores the results of each packet of 2 x 2 pixels directly, without sums to normalise.
 */
#include "zyn/film/filters/BoxFilter1x1.h"

namespace ZYN {

BoxFilter1x1::BoxFilter1x1()
    : GridFilter({.mSampleX = {0.5f, 1.5f, 0.5f, 1.5f},
                  .mSampleY = {0.5f, 0.5f, 1.5f, 1.5f},
                  .mnSpan = 2}) {}

void BoxFilter1x1::addPacket4(int32_t x, int32_t y, const RayPacket4& packet, int view, int) {
    for (int i = 0; i < 4; ++i) {
        const int32_t column = x + i % 2;
        // A packet may cross the tile's edge; the buffer's border takes the excess.
        if (mViews.contains(column, view))
            mPixels[indexOf(column, y + i / 2)] = packet.mResults[i].toRGBA();
    }
}

} // namespace ZYN
