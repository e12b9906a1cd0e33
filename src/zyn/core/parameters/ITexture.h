#pragma once

#include "zyn/core/parameters/IParameterCollection.h"

namespace ZYN {

// A texture for shaders and backgrounds.
class ITexture : public virtual IParameterCollection {};

} // namespace ZYN
