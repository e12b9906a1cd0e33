#pragma once

#include "zyn/lighting/ILight.h"

namespace ZYN {

// The light that a scene's glowing surfaces give. The scene makes and fills it; the client adds it
// to the light collections whose surfaces it shall light.
class IMeshLight : public virtual ILight {
public:
    virtual void setColor(float r, float g, float b) = 0;
};

} // namespace ZYN
