#pragma once

#include "zyn/core/Asset.h"
#include "zyn/core/ITexture.h"
#include "zyn/core/ParameterCollection.h"
#include "zyn/core/TimeStampedObject.h"

namespace ZYN {

// Base of all textures, and the type of other objects' texture parameters.
class Texture : public Asset,
                public virtual ITexture,
                public TimeStampedObject,
                public ParameterCollection {
    ZYN_ASSET_TYPE(Texture, Asset)

protected:
    Texture() = default;
};

} // namespace ZYN
