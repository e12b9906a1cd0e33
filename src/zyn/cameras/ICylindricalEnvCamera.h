#pragma once

#include "zyn/cameras/ICamera.h"

namespace ZYN {

// Sees all around, and vertically as far as its opening angle in degrees.
class ICylindricalEnvCamera : public virtual ICamera {
public:
    virtual void set(float fieldOfView, float nearPlane, float farPlane) = 0;
};

} // namespace ZYN
