#pragma once

#include "zyn/core/parameters/IParameterCollection.h"

namespace ZYN {

// The client's view of a surface material: everything about it is a named parameter.
class IShader : public virtual IParameterCollection {};

} // namespace ZYN
