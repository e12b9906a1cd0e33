#pragma once

#include "zyn/cameras/ICamera.h"

namespace ZYN {

class IPerspectiveCamera : public virtual ICamera {
public:
    // Angles in degrees; a negative aspect turns the image upside down.
    virtual void set(float fieldOfView, float aspect, float nearPlane, float farPlane,
                     float interEyeAngle, float relativeEyeDisplacement) = 0;

    // The camera's window on the near plane. A bottom above the top turns the image upside down.
    virtual void set(float left, float right, float bottom, float top, float nearPlane,
                     float farPlane, float interEyeAngle, float relativeEyeDisplacement) = 0;
};

} // namespace ZYN
