#pragma once

#include "zyn/lighting/IBaseLight.h"

namespace ZYN {

// The client's settings for every light. Only change them between renders.
class ILight : public virtual IBaseLight {
public:
    virtual void setCastsShadows(bool casts) = 0;

    // Shadows take on the colour of transparent surfaces.
    virtual void setTransparentShadows(bool transparent) = 0;
    virtual bool getCastsShadows() const = 0;
    virtual bool getTransparentShadows() const = 0;

    // The light's extent, which softens shadows. Its unit depends on the kind.
    virtual void setRadius(float radius) = 0;
    virtual float getRadius() const = 0;

    // The samples of a full integration. The value read back is rows times columns.
    virtual void setSamples(int32_t samples) = 0;
    virtual int32_t getSamples() const = 0;
};

} // namespace ZYN
