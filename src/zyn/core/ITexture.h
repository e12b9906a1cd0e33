#pragma once

#include "zyn/core/IParameterCollection.h"

namespace ZYN {

// What shaders and backgrounds take as a texture.
class ITexture : public virtual IParameterCollection {};

} // namespace ZYN
