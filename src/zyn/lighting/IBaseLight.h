#pragma once

#include <cstdint>

#include "zyn/core/parameters/IParameterCollection.h"

namespace ZYN {

// Lets shaders omit the mesh light where its light would count twice.
enum LIGHT_KIND : int32_t {
    LIGHT_NONE = -1,
    LIGHT_POINT = 0,
    LIGHT_DIRECTIONAL = 1, // the environment light too: both are infinitely far away
    LIGHT_SPOT = 2,
    LIGHT_BOUNCE = 4,
    LIGHT_MESH = 5,
};

class IBaseLight : public virtual IParameterCollection {
public:
    virtual int32_t getLightKind() const = 0;
};

} // namespace ZYN
