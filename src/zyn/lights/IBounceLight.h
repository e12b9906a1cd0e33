#pragma once

#include "zyn/lighting/ILight.h"

namespace ZYN {

class IBounceLight : public virtual ILight {
public:
    virtual void setColor(float r, float g, float b) = 0;
};

} // namespace ZYN
