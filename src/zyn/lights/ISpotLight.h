#pragma once

#include "zyn/lighting/ILight.h"

namespace ZYN {

class ISpotLight : public virtual ILight {
public:
    virtual void setPosition(float x, float y, float z) = 0;
    virtual void setDirection(float x, float y, float z) = 0; // in which the spot shines
    virtual void setColor(float r, float g, float b) = 0;     // with the intensity in it

    // Switches the distance falloff off.
    virtual void setAttenuationCoefficients(float a, float b, float c) = 0;

    // Full light up to the near distance, none from the far one on. Without a far distance the
    // light doesn't fade.
    virtual void setDistanceRange(float nearDistance, float farDistance) = 0;

    // Full angles in degrees: dark outside `outer`, full light inside `inner`. An exponent above 0
    // replaces the smooth transition between them.
    virtual void setConeAngles(float outer, float inner, float exponent) = 0;
};

} // namespace ZYN
