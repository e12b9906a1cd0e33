#pragma once

#include "zyn/core/Asset.h"
#include "zyn/core/ITexture.h"
#include "zyn/core/ParameterCollection.h"
#include "zyn/core/TimeStampedObject.h"

namespace ZYN {

// The base of all textures, and what the texture parameters of other objects hold.
class Texture : public Asset,
                public virtual ITexture,
                public TimeStampedObject,
                public ParameterCollection {
    ZYN_ASSET_TYPE(Texture, Asset)

protected:
    Texture() = default;
};

} // namespace ZYN
