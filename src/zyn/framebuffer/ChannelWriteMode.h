#pragma once

namespace ZYN {

// The channels of a pixel that a view of the camera writes, in memory order, whatever their
// colours. "Opaque" writes full alpha instead of the view's.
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
