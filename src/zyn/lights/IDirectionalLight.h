#pragma once

#include "zyn/lighting/ILight.h"

namespace ZYN {

class IDirectionalLight : public virtual ILight {
public:
    virtual void setDirection(float x, float y, float z) = 0; // in which the light travels
    virtual void setColor(float r, float g, float b) = 0;     // with the intensity in it
};

} // namespace ZYN
