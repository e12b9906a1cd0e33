#pragma once

#include "zyn/shaders/opengl/BaseOpenGL.h"

namespace ZYN {

// The name under which clients create a BaseOpenGL.
class CompleteOpenGL final : public BaseOpenGL {
    ZYN_ASSET_TYPE(CompleteOpenGL, BaseOpenGL)
};

} // namespace ZYN
