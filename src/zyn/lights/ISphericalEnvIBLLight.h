#pragma once

#include "zyn/backgrounds/IBackgroundShader.h"
#include "zyn/core/objects/Ref.h"
#include "zyn/lighting/ILight.h"

namespace ZYN {

// The light of an environment image.
class ISphericalEnvIBLLight : public virtual ILight {
public:
    virtual void setColor(float r, float g, float b) = 0;

    // The environment that the light samples. Without one there is no light.
    virtual void setBackground(const Ref<IBackgroundShader>& background) = 0;
};

} // namespace ZYN
