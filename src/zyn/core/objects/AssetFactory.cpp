#include "zyn/core/objects/AssetFactory.h"

#include <ostream>

namespace ZYN {

bool AssetFactory::registerType(const AssetType& type) {
    return mTypes.emplace(type.getName(), &type).second;
}

bool AssetFactory::unRegisterType(const AssetType& type) {
    return mTypes.erase(type.getName()) > 0;
}

const AssetType* AssetFactory::findType(const std::string& name) const {
    const auto found = mTypes.find(name);
    return found == mTypes.end() ? nullptr : found->second;
}

Ref<Asset> AssetFactory::create(const std::string& name) const {
    const AssetType* type = findType(name);
    return type ? create(*type) : nullptr;
}

Ref<Asset> AssetFactory::create(const AssetType& type) const { return type.create(); }

Ref<Asset> AssetFactory::createOfType(const std::string& name, const AssetType& base) const {
    const AssetType* type = findType(name);
    return type && type->isKindOf(base) ? create(*type) : nullptr;
}

static void WritePath(std::ostream& stream, const AssetType& type) {
    if (type.getParent() != type) {
        WritePath(stream, type.getParent());
        stream << "::";
    }
    stream << type.getName();
}

std::ostream& operator<<(std::ostream& stream, const AssetFactory& factory) {
    stream << "Factory Registered Types:\n";
    for (const auto& [name, type] : factory.mTypes) {
        stream << '\t';
        WritePath(stream, *type);
        stream << '\n';
    }
    return stream;
}

} // namespace ZYN
