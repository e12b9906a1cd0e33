#include <gtest/gtest.h>

#include <sstream>

#include "../CountingAllocator.h"
#include "zyn/core/objects/AssetFactory.h"
#include "zyn/core/objects/ChangeStamp.h"
#include "zyn/core/parameters/IParameterCollection.h"

namespace {

using ZYN::Ref;

class ILamp : public virtual ZYN::RefCountedObject {};
class IDimmer : public virtual ZYN::RefCountedObject {};

class Lamp : public ZYN::Asset, public virtual ILamp {
    ZYN_ASSET_TYPE(Lamp, Asset)

protected:
    Lamp() = default;
};

class BrightLamp : public Lamp {
    ZYN_ASSET_TYPE(BrightLamp, Lamp)

public:
    BrightLamp() { ++gAlive; }
    ~BrightLamp() override { --gAlive; }

    static int gAlive;
};
int BrightLamp::gAlive = 0;

// Derives from BrightLamp, but its record says otherwise.
class DimmedLamp : public BrightLamp, public virtual IDimmer {
    ZYN_ASSET_TYPE(DimmedLamp, Lamp)
};

// Another class of a name that exists already.
namespace other {
class BrightLamp : public Lamp {
    ZYN_ASSET_TYPE(BrightLamp, Lamp)
};
} // namespace other

TEST(ObjectModel, AllHandlesOfAnObjectShareOneCount) {
    CountingAllocator allocator;
    Ref<ZYN::Asset> asset(new DimmedLamp);
    {
        const Ref<ILamp> lamp(asset);
        const Ref<IDimmer> dimmer(lamp); // from one interface across to another
        const Ref<BrightLamp> derived(dimmer);
        EXPECT_EQ(asset->getRefCount(), 4u);
        EXPECT_EQ(derived, static_cast<BrightLamp*>(asset.get()));
        EXPECT_FALSE(Ref<ZYN::IParameterCollection>(asset));
    }
    const Ref<ZYN::Asset>& same = asset;
    asset = same;
    EXPECT_EQ(asset->getRefCount(), 1u);
    EXPECT_EQ(BrightLamp::gAlive, 1);
    asset = nullptr;
    EXPECT_EQ(BrightLamp::gAlive, 0);
    EXPECT_TRUE(allocator.mBlocks.empty());
}

TEST(ObjectModel, TypesAreCreatedByNameAndKind) {
    CountingAllocator allocator;
    ZYN::AssetFactory factory;
    EXPECT_TRUE(factory.registerType(Lamp::staticType()));
    EXPECT_TRUE(factory.registerType(DimmedLamp::staticType()));
    EXPECT_TRUE(factory.registerType(BrightLamp::staticType()));

    EXPECT_EQ(factory.create("BrightLamp")->getType(), BrightLamp::staticType());
    EXPECT_EQ(factory.findType("BrightLamp"), &BrightLamp::staticType());
    for (const char* name : {"", "brightlamp", "BrightLamp ", "Volume", "Lamp"}) // Lamp is abstract
        EXPECT_FALSE(factory.create(name)) << name;

    EXPECT_TRUE(factory.createOfType("DimmedLamp", ZYN::Asset::staticType()));
    EXPECT_TRUE(factory.createOfType("DimmedLamp", Lamp::staticType()));
    EXPECT_TRUE(factory.createOfType("DimmedLamp", DimmedLamp::staticType()));
    EXPECT_FALSE(factory.createOfType("DimmedLamp", BrightLamp::staticType()));

    std::stringstream list;
    list << factory;
    EXPECT_EQ(list.str(),
              "Factory Registered Types:\n\tAsset::Lamp::BrightLamp\n\tAsset::Lamp::DimmedLamp\n"
              "\tAsset::Lamp\n");

    // Names decide, not records.
    EXPECT_FALSE(factory.registerType(other::BrightLamp::staticType()));
    EXPECT_TRUE(factory.unRegisterType(other::BrightLamp::staticType()));
    EXPECT_FALSE(factory.unRegisterType(BrightLamp::staticType()));
    EXPECT_FALSE(factory.create("BrightLamp"));

    allocator.mnRefuseAfter = 0;
    EXPECT_FALSE(factory.create("DimmedLamp"));
    EXPECT_TRUE(allocator.mBlocks.empty());
}

TEST(ObjectModel, ChangeStampsWrapAround) {
    const uint32_t first = ZYN::NextChangeStamp();
    EXPECT_TRUE(ZYN::IsLaterStamp(ZYN::NextChangeStamp(), first));
    EXPECT_TRUE(ZYN::IsLaterStamp(5, UINT32_MAX - 5));
    EXPECT_FALSE(ZYN::IsLaterStamp(UINT32_MAX - 5, 5));
    EXPECT_FALSE(ZYN::IsLaterStamp(first, first));
}

} // namespace
