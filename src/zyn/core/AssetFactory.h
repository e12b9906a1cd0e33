#pragma once

#include <iosfwd>
#include <map>
#include <string>

#include "zyn/core/Asset.h"
#include "zyn/core/Ref.h"

namespace ZYN {

// Makes assets by the names of their classes. Names are exact. Whatever can't be made is null:
// unknown names, abstract classes, no memory.
class AssetFactory {
public:
    bool registerType(const AssetType& type);   // false when the name is taken
    bool unRegisterType(const AssetType& type); // false when there is no such name
    const AssetType* findType(const std::string& name) const;

    Ref<Asset> create(const std::string& name) const;
    Ref<Asset> create(const AssetType& type) const;

    // Null too when the class isn't a kind of `base`.
    Ref<Asset> createOfType(const std::string& name, const AssetType& base) const;

private:
    friend std::ostream& operator<<(std::ostream& stream, const AssetFactory& factory);

    std::map<std::string, const AssetType*> mTypes;
};

// Lists the types, each with its path from the root.
std::ostream& operator<<(std::ostream& stream, const AssetFactory& factory);

} // namespace ZYN
