#pragma once

#include "zyn/core/IParameterCollection.h"

namespace ZYN {

// A texture for shaders and backgrounds.
class ITexture : public virtual IParameterCollection {};

} // namespace ZYN
