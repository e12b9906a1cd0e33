#pragma once

#include "zyn/lighting/IBaseLight.h"

namespace ZYN {

// What the client sets on every light, between renders.
class ILight : public virtual IBaseLight {
public:
    virtual void setCastsShadows(bool casts) = 0;

    // Shadows take on the colour of the transparent surfaces that the light passes.
    virtual void setTransparentShadows(bool transparent) = 0;
    virtual bool getCastsShadows() const = 0;
    virtual bool getTransparentShadows() const = 0;

    // The light's extent, which softens shadows. Its unit depends on the kind.
    virtual void setRadius(float radius) = 0;
    virtual float getRadius() const = 0;

    // Samples of one full integration. The count that is read back is rows times columns.
    virtual void setSamples(int32_t samples) = 0;
    virtual int32_t getSamples() const = 0;
};

} // namespace ZYN
