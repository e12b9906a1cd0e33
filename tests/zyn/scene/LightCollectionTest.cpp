/*
 * Fills and empties a light collection and checks two things that must agree: the index written
 * into a light, and the references the collection holds.
 */
#include "zyn/lighting/LightCollection.h"

#include <gtest/gtest.h>

#include "../SceneParts.h"

namespace {

using namespace ZYN;

TEST(LightCollection, HoldsAsManyLightsAsTheViewShows) {
    const Ref<LightCollection> collection(new LightCollection);
    std::vector<Ref<PlainLight>> lights;
    for (int i = 0; i < 513; ++i) {
        lights.push_back(new PlainLight);
        collection->addLight(lights.back());
        // Slots run from 0 to 511. The 513th light, with i = 512, is turned away and keeps index
        // 0.
        EXPECT_EQ(lights.back()->mnCollectionIndex, i < 512 ? i : 0);
    }
    EXPECT_EQ(collection->getLightCount(), 512u);
    EXPECT_EQ(collection->getLight(511), Ref<ILight>(lights[511]));

    collection->clearLights();
    EXPECT_EQ(collection->getLightCount(), 0u);
    // Just the vector's reference is left, so clearing lets go of the lights.
    EXPECT_EQ(lights[0]->getRefCount(), 1u);
}

TEST(LightCollection, TheLastLightTakesTheRemovedOnesPlace) {
    const Ref<LightCollection> collection(new LightCollection);
    const Ref<ILight> a(new PlainLight), b(new PlainLight), c(new PlainLight),
        other(new PlainLight);
    for (const Ref<ILight>& light : {a, b, c})
        collection->addLight(light);
    // An index of 0 doesn't prove membership, as a light turned away has it too, so removing a
    // stranger must not cost `a` its place.
    collection->removeLight(other);
    EXPECT_EQ(collection->getLightCount(), 3u);
    collection->removeLight(a);
    EXPECT_EQ(collection->getLightCount(), 2u);
    // From a, b, c the last one fills slot 0, which leaves c, b.
    EXPECT_EQ(collection->getLight(0), c);
    EXPECT_EQ(collection->getLight(1), b);
    collection->removeLight(b);
    EXPECT_EQ(collection->getLightCount(), 1u);
    EXPECT_EQ(b->getRefCount(), 1u);
}

TEST(LightCollection, IgnoresWhatIsMissing) {
    const Ref<LightCollection> collection(new LightCollection);
    collection->addLight(nullptr);
    collection->removeLight(nullptr);
    EXPECT_EQ(collection->getLightCount(), 0u);
    for (int index : {-1, 0, 16})
        EXPECT_FALSE(collection->getLight(index)) << index;
}

} // namespace
