// Changes to the pixels on their way to the host.
#pragma once

#include <cstdint>

enum QelPostProcessing : uint32_t {
    kQelPostProcessInvertAlpha = 1,
    kQelPostProcessDivideByAlpha = 2,
};

// Side of the square tiles in which drawn styles are rendered.
constexpr int QEL_MULTI_PASS_BUFFER_SIZE = 512;
