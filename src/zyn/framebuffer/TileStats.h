#pragma once

#include <cstdint>

#include "zyn/math/Vector.h"

namespace ZYN {

// The progress of a tile. Its worker writes it during a pass; times are seconds since 1970.
struct alignas(16) TileStats {
    float4 mError = float4(0.0f); // the largest relative change of each channel
    bool mbActive = true;
    int32_t mnLastPass = 0;
    int32_t mnTargetPasses = 0;
    double mdStartTime = 0; // of the latest pass
    double mdEndTime = 0;
    double mdAccumulatedTime = 0; // of all passes before
};

} // namespace ZYN
