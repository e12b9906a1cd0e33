#pragma once

#include <string>
#include <type_traits>

#include "zyn/core/AssetType.h"
#include "zyn/core/Memory.h"
#include "zyn/core/RefCountedObject.h"

namespace ZYN {

// An object that is created by its class's name. Say ZYN_ASSET_TYPE in each class below this one,
// and list the class in AssetTypes.cpp if clients may create it.
class Asset : public virtual RefCountedObject, public LibraryAllocated {
public:
    using type_t = AssetType;

    virtual const AssetType& getType() const = 0; // of the object's own class
    static const AssetType& staticType() { return mType; }

    const char* getName() const { return mName.c_str(); }

protected:
    static const AssetType mType;

    std::string mName;
};

} // namespace ZYN

// Gives a class its type record. It stands first in the class:
//
//     class PointLight : public Light {
//         ZYN_ASSET_TYPE(PointLight, Light)
//
//     public:
//         PointLight();
//
// The record of a class without a public default constructor, or with pure operations, creates
// nothing. Records are constants that need no start-up code, so they can be used at any time.
#define ZYN_ASSET_TYPE(Class, Parent)                                                     \
public:                                                                                   \
    class type_t : public Parent::type_t {                                                \
    public:                                                                               \
        const char* getName() const override { return #Class; }                           \
        const ZYN::AssetType& getParent() const override { return Parent::staticType(); } \
        ZYN::Asset* create() const override {                                             \
            if constexpr (std::is_default_constructible_v<Class>)                         \
                return new Class;                                                         \
            else                                                                          \
                return nullptr;                                                           \
        }                                                                                 \
    };                                                                                    \
    const ZYN::AssetType& getType() const override { return mType; }                      \
    static const ZYN::AssetType& staticType() { return mType; }                           \
                                                                                          \
protected:                                                                                \
    static constinit inline const type_t mType{};                                         \
                                                                                          \
private:
