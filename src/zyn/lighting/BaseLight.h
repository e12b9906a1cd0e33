#pragma once

#include "zyn/core/objects/Asset.h"
#include "zyn/core/objects/TimeStampedObject.h"
#include "zyn/core/parameters/ParameterCollection.h"
#include "zyn/lighting/ILight.h"

namespace ZYN {

class BaseLight : public Asset,
                  public virtual ILight,
                  public TimeStampedObject,
                  public ParameterCollection {
    ZYN_ASSET_TYPE(BaseLight, Asset)

public:
    // The light's place in the light collection that it was last added to.
    uint32_t mnCollectionIndex = 0;
};

} // namespace ZYN
