#pragma once

#include "zyn/film/filters/GridFilter.h"

namespace ZYN {

// One sample in the middle of each pixel. Colours arrive bit for bit, since those of a face-ID
// image are no numbers.
class BoxFilter1x1 final : public GridFilter {
public:
    BoxFilter1x1();

    void addPacket4(int32_t x, int32_t y, const RayPacket4& packet, int view, int eye) override;
};

} // namespace ZYN
