#pragma once

#include "zyn/core/IParameterCollection.h"

namespace ZYN {

// A surface material as the client holds it: everything about it is a named parameter.
class IShader : public virtual IParameterCollection {};

} // namespace ZYN
