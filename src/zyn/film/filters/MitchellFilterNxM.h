#pragma once

#include "zyn/film/filters/MitchellFilter.h"

namespace ZYN {

// N x M packets of four samples in each pixel.
class MitchellFilterNxM final : public MitchellFilter {
public:
    MitchellFilterNxM() : MitchellFilter({.mnMargin = kRadius}) { setPackets(1, 1); }

    // At least 1 each.
    void setPackets(int32_t across, int32_t down) {
        mGrid.mnAcross = across;
        mGrid.mnDown = down;
        mGrid.mSampleX = float4(0.01f, 0.25f, 0.01f, 0.25f) / float4(across);
        mGrid.mSampleY = float4(0.01f, 0.25f, 0.5f, 0.75f) / float4(down);
    }

    float getSampleWeight() const override { return 1.0f / (mGrid.mnAcross * mGrid.mnDown); }
};

} // namespace ZYN
