#pragma once

#include "zyn/core/parameters/IParameterCollection.h"

namespace ZYN {

// Places a geometry instance or a camera in the world.
class ITransformer : public virtual IParameterCollection {
public:
    virtual void setChanged(bool changed) = 0;
};

} // namespace ZYN
