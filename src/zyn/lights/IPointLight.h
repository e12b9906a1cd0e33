#pragma once

#include "zyn/lighting/ILight.h"

namespace ZYN {

class IPointLight : public virtual ILight {
public:
    virtual void setPosition(float x, float y, float z) = 0;
    virtual void setColor(float r, float g, float b) = 0; // with the intensity in it

    // Switches the distance falloff off.
    virtual void setAttenuationCoefficients(float a, float b, float c) = 0;

    // Full light up to the near distance, none from the far one on. Without a far distance the
    // light doesn't fade.
    virtual void setDistanceRange(float nearDistance, float farDistance) = 0;
};

} // namespace ZYN
