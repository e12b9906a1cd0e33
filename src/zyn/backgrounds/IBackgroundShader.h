#pragma once

#include "zyn/core/IParameterCollection.h"

namespace ZYN {

// What lies behind the scene, as the client holds it: everything about it is a named parameter.
class IBackgroundShader : public virtual IParameterCollection {};

} // namespace ZYN
