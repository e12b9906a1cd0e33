#pragma once

#include "zyn/core/IParameterCollection.h"

namespace ZYN {

// Cuts a part of the scene away, as the client holds it: everything about it is a named parameter.
class IClipper : public virtual IParameterCollection {};

} // namespace ZYN
