/*
 * Gives the Mitchell filter a grid of two packets side by side in each pixel.
 */
#pragma once

#include "zyn/film/filters/MitchellFilter.h"

namespace ZYN {

// Eight samples in each pixel.
class MitchellFilter8x final : public MitchellFilter {
public:
    // The second packet lies half a pixel further right, with samples at 0.51 and 0.75.
    MitchellFilter8x()
        : MitchellFilter({.mSampleX = {0.01f, 0.25f, 0.01f, 0.25f},
                          .mSampleY = {0.01f, 0.25f, 0.5f, 0.75f},
                          .mnAcross = 2,
                          .mnMargin = kRadius}) {}

    float getSampleWeight() const override { return 0.125f; }
};

} // namespace ZYN
