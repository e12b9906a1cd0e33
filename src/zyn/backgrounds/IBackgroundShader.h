#pragma once

#include "zyn/core/parameters/IParameterCollection.h"

namespace ZYN {

// The client's view of a background: everything about it is a named parameter.
class IBackgroundShader : public virtual IParameterCollection {};

} // namespace ZYN
