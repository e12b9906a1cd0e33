#pragma once

namespace ZYN {

class Asset;

// The type record of an asset class: its name, its parent and a way to make one. Each class has one
// record, C::staticType(), and records are the same when their addresses are.
// The parents form the library's own type system. It follows the C++ classes except where a class
// names another parent to ZYN_ASSET_TYPE.
class AssetType {
public:
    virtual const char* getName() const;        // without the namespace
    virtual const AssetType& getParent() const; // the root record is its own parent

    // A new object with a count of 0. Null when the class is abstract or there is no memory.
    virtual Asset* create() const;

    // Whether this is `base` or has it among its parents.
    bool isKindOf(const AssetType& base) const;

    bool operator==(const AssetType& other) const;
    bool operator!=(const AssetType& other) const;
};

} // namespace ZYN
