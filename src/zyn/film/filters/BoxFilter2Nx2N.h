#pragma once

#include "zyn/film/filters/GridFilter.h"

namespace ZYN {

// Divides each pixel into N x N cells with a packet of 2 x 2 samples each.
class BoxFilter2Nx2N : public GridFilter {
public:
    explicit BoxFilter2Nx2N(int32_t cells = 8);

    void addPacket4(int32_t x, int32_t y, const RayPacket4& packet, int view, int eye) override;
    void normalise() override;
    float getSampleWeight() const override { return 1.0f / mGrid.mnAcross; }
};

} // namespace ZYN
