#pragma once

namespace ZYN {

class Asset;

// The type record of an asset class: its name, its parent and a way to create one. Each class has
// one record, C::staticType(), so records can be compared by address.
// The parents form the library's own type system. It follows the C++ classes except where a class
// names another parent to ZYN_ASSET_TYPE.
class AssetType {
public:
    virtual const char* getName() const;        // without the namespace
    virtual const AssetType& getParent() const; // the root record is its own parent

    // A new object with a count of 0. Null if the class is abstract or there is no memory.
    virtual Asset* create() const;

    // Whether this is `base` or a descendant of it.
    bool isKindOf(const AssetType& base) const;

    bool operator==(const AssetType& other) const;
    bool operator!=(const AssetType& other) const;
};

} // namespace ZYN
