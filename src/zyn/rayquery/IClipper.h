#pragma once

#include "zyn/core/parameters/IParameterCollection.h"

namespace ZYN {

// The client's view of a clipper, which cuts away a part of the scene: everything about it is a
// named parameter.
class IClipper : public virtual IParameterCollection {};

} // namespace ZYN
