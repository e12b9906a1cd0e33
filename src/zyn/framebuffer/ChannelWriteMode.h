#pragma once

namespace ZYN {

// Which channels of a pixel a view of the camera writes. They count in memory order, whatever
// colour the framebuffer keeps there; "opaque" writes full alpha instead of the view's.
enum CHANNEL_WRITE_MODE : int {
    WRITE_ALL = 0,
    WRITE_0 = 1,
    WRITE_12 = 2,
    WRITE_12_OPAQUE = 3,
    WRITE_123 = 4,
    WRITE_01 = 5,
    WRITE_NOTHING = 6,
    WRITE_2 = 7,
    WRITE_2_OPAQUE = 8,
    WRITE_23 = 9,
    WRITE_3 = 10,
};

} // namespace ZYN
