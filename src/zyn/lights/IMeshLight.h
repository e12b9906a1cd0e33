#pragma once

#include "zyn/lighting/ILight.h"

namespace ZYN {

// The light of a scene's glowing surfaces. The scene creates and fills it; the client adds it to
// the light collections of the surfaces that it should light.
class IMeshLight : public virtual ILight {
public:
    virtual void setColor(float r, float g, float b) = 0;
};

} // namespace ZYN
