/*
 * Lets a client set the window and the depth range of a parallel projection.
 */
#pragma once

#include "zyn/cameras/ICamera.h"

namespace ZYN {

class IOrthographicCamera : public virtual ICamera {
public:
    virtual void set(float left, float right, float bottom, float top, float nearPlane,
                     float farPlane) = 0;
};

} // namespace ZYN
