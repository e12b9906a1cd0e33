#pragma once

#include "zyn/cameras/ICamera.h"

namespace ZYN {

// Sees all directions at once.
class ISphericalEnvCamera : public virtual ICamera {
public:
    virtual void set(float radius, float nearPlane, float farPlane) = 0;
};

} // namespace ZYN
