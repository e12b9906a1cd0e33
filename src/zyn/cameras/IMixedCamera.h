#pragma once

#include <array>
#include <span>

#include "zyn/cameras/ICamera.h"

namespace ZYN {

// Each pixel shows what one of several cameras sees.
class IMixedCamera : public virtual ICamera {
public:
    // For each pixel of a block of 8 x 8, row by row, the number of its camera. The blocks begin in
    // the frame's corner.
    using Pattern = std::array<uint8_t, 64>;

    // Ignored when a number has no camera.
    virtual void setViews(std::span<const Ref<ICamera>> cameras, const Pattern& pattern) = 0;
};

// Null without memory.
Ref<IMixedCamera> CreateMixedCamera();

} // namespace ZYN
