#pragma once

#include "zyn/film/filters/BoxFilter2Nx2N.h"

namespace ZYN {

// Four samples in each pixel.
class BoxFilter2x2 final : public BoxFilter2Nx2N {
public:
    BoxFilter2x2() : BoxFilter2Nx2N(1) {}

    float getSampleWeight() const override { return 0.25f; }
};

} // namespace ZYN
