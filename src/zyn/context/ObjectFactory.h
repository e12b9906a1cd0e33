#pragma once

#include "zyn/core/objects/AssetFactory.h"

namespace ZYN {

// Knows every class that a client may create by name.
class ObjectFactory : public AssetFactory {
public:
    ObjectFactory();
};

} // namespace ZYN
