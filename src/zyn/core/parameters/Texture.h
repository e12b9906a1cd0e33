#pragma once

#include "zyn/core/objects/Asset.h"
#include "zyn/core/objects/TimeStampedObject.h"
#include "zyn/core/parameters/ITexture.h"
#include "zyn/core/parameters/ParameterCollection.h"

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
