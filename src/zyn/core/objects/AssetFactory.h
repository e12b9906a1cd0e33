#pragma once

#include <iosfwd>
#include <map>
#include <string>

#include "zyn/core/objects/Asset.h"
#include "zyn/core/objects/Ref.h"

namespace ZYN {

// Creates assets by class name, which must match exactly. Returns null for unknown names, for
// abstract classes and without memory.
class AssetFactory {
public:
    bool registerType(const AssetType& type);   // false when the name is taken
    bool unRegisterType(const AssetType& type); // false when there is no such name
    const AssetType* findType(const std::string& name) const;

    Ref<Asset> create(const std::string& name) const;
    Ref<Asset> create(const AssetType& type) const;

    // Also null if the class isn't a kind of `base`.
    Ref<Asset> createOfType(const std::string& name, const AssetType& base) const;

private:
    friend std::ostream& operator<<(std::ostream& stream, const AssetFactory& factory);

    std::map<std::string, const AssetType*> mTypes;
};

// Lists the types, each with its path from the root.
std::ostream& operator<<(std::ostream& stream, const AssetFactory& factory);

} // namespace ZYN
