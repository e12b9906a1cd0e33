#pragma once

#include "zyn/shaders/opengl/BaseOpenGL.h"

namespace ZYN {

// A BaseOpenGL that clients can create by name.
class CompleteOpenGL final : public BaseOpenGL {
    ZYN_ASSET_TYPE(CompleteOpenGL, BaseOpenGL)
};

} // namespace ZYN
