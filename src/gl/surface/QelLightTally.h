#pragma once

#include <cstdint>

// How many lights of each kind shine, and how finely their shadows are drawn. Programs are compiled
// for it.
struct QelLightTally {
    uint16_t infinite = 0;
    uint16_t spot = 0;
    uint16_t point = 0;
    bool shadows = false;
    bool softShadows = false;

    bool operator==(const QelLightTally&) const = default;
};
