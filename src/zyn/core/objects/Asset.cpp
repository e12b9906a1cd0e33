#include "zyn/core/objects/Asset.h"

namespace ZYN {

constinit const AssetType Asset::mType{};

// Not inline, since the library exports these functions.
const char* Asset::getName() const { return mName.c_str(); }

bool AssetType::operator==(const AssetType& other) const { return this == &other; }

bool AssetType::operator!=(const AssetType& other) const { return this != &other; }

const char* AssetType::getName() const { return "Asset"; }

const AssetType& AssetType::getParent() const { return Asset::staticType(); }

Asset* AssetType::create() const { return nullptr; }

bool AssetType::isKindOf(const AssetType& base) const {
    const AssetType* type = this;
    while (*type != base) {
        const AssetType* parent = &type->getParent();
        if (parent == type) return false;
        type = parent;
    }
    return true;
}

} // namespace ZYN
