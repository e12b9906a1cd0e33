#pragma once

#include "zyn/film/filters/GridFilter.h"

namespace ZYN {

// One sample at the centre of each pixel. Colours are copied bit for bit, since those of a face-ID
// image aren't numbers.
class BoxFilter1x1 final : public GridFilter {
public:
    BoxFilter1x1();

    bool canSharePackets() const override { return !mViews.mbSideBySide; }
    void addPacket4(int32_t x, int32_t y, const RayPacket4& packet, int view, int eye) override;
};

} // namespace ZYN
