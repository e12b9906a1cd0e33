#pragma once

#include <string>
#include <type_traits>

#include "zyn/core/memory/Memory.h"
#include "zyn/core/objects/AssetType.h"
#include "zyn/core/objects/RefCountedObject.h"

namespace ZYN {

// An object that can be created by its class's name. Use ZYN_ASSET_TYPE in each subclass, and list
// the class in ObjectFactory.cpp if clients may create it.
class Asset : public virtual RefCountedObject, public LibraryAllocated {
public:
    using type_t = AssetType;

    virtual const AssetType& getType() const = 0; // of the object's own class
    static const AssetType& staticType() { return mType; }

    const char* getName() const;

protected:
    static const AssetType mType;

    std::string mName;
};

// Null if the class is abstract: it has pure operations, or no public default constructor.
template <class Class>
Asset* CreateAsset() {
    if constexpr (std::is_default_constructible_v<Class>)
        return new Class;
    else
        return nullptr;
}

} // namespace ZYN

// Gives a class its type record. It stands first in the class:
//
//     class PointLight : public Light {
//         ZYN_ASSET_TYPE(PointLight, Light)
//
//     public:
//         PointLight();
//
// Records are constants that need no start-up code, so they can be used at any time.
#define ZYN_ASSET_TYPE(Class, Parent)                                                     \
public:                                                                                   \
    class type_t : public Parent::type_t {                                                \
    public:                                                                               \
        const char* getName() const override { return #Class; }                           \
        const ZYN::AssetType& getParent() const override { return Parent::staticType(); } \
        ZYN::Asset* create() const override { return ZYN::CreateAsset<Class>(); }         \
    };                                                                                    \
    const ZYN::AssetType& getType() const override { return mType; }                      \
    static const ZYN::AssetType& staticType() { return mType; }                           \
                                                                                          \
protected:                                                                                \
    static constinit inline const type_t mType{};                                         \
                                                                                          \
private:
