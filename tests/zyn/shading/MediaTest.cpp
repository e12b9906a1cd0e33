// What light does at and between surfaces: mirrored and bent directions, the list of media that a
// ray is inside, noise and random numbers.
#include <gtest/gtest.h>

#include <random>

#include "../LogRecorder.h"
#include "zyn/lighting/ReflectRefract.h"
#include "zyn/samplers/MersenneTwister.h"
#include "zyn/shaders/ImprovedNoise.h"
#include "zyn/tracing/IOROrderedList.h"

namespace {

using namespace ZYN;

// Only the addresses count.
const void* Object(int i) {
    static const char objects[4] = {};
    return &objects[i];
}

TEST(Media, DirectionsBendByTheLawOfRefraction) {
    const float4 up(0, 0, 1, 0);
    for (const float degrees : {0.0f, 20.0f, 60.0f}) {
        const double angle = degrees * M_PI / 180;
        const float4 arriving(std::sin(angle), 0, -std::cos(angle), 0);
        const float4 mirrored = reflect(-arriving, up);
        EXPECT_FLOAT_EQ(mirrored.x, arriving.x);
        EXPECT_FLOAT_EQ(mirrored.z, -arriving.z);

        float4 into = arriving;
        EXPECT_TRUE(refract(&into, up, 1, 1.5f));
        EXPECT_NEAR(into.x, std::sin(angle) / 1.5, 1e-6);
        EXPECT_NEAR(length(into), 1, 1e-6);
        EXPECT_LT(into.z, 0);

        float4 out = arriving;
        EXPECT_EQ(refract(&out, up, 1.5f, 1), degrees < 41);
        EXPECT_NEAR(out.x, std::sin(angle) * (degrees < 41 ? 1.5 : 1), 1e-6);
    }
}

TEST(Media, LeavingAnObjectUncoversWhatItLiesIn) {
    LogRecorder log(SEVERITY_WARNING);
    IOROrderedList media;
    EXPECT_FLOAT_EQ(media.currentIOR(), 1.000293f);
    const struct {
        const void* mpObject;
        float mfPushed; // 0 pops
        float mfExpected;
    } steps[] = {{Object(0), 1.5f, 1.5f}, {Object(1), 1.3f, 1.3f},  {Object(0), 1.7f, 1.7f},
                 {Object(0), 0, 1.3f}, // the inner one of the two entries goes
                 {Object(0), 0, 1.3f},    {Object(1), 0, 1.000293f}};
    for (const auto& step : steps) {
        media.SetCurrentObject(step.mpObject);
        if (step.mfPushed > 0)
            media.push(step.mfPushed);
        else
            EXPECT_GT(media.pop(), 1.2f);
        EXPECT_FLOAT_EQ(media.currentIOR(), step.mfExpected);
    }
    EXPECT_EQ(log.text(), "");
}

TEST(Media, RefusedListOperationsAreLoggedAndChangeNothing) {
    LogRecorder log(SEVERITY_WARNING);
    IOROrderedList media(1.1f);
    const auto expectLogged = [&](const char* text) {
        EXPECT_NE(log.text().find(text), std::string::npos) << text;
    };
    media.push(1.5f);
    expectLogged("IOROrderedList::push Asked to push item onto list with no object");
    EXPECT_EQ(media.pop(), 1);
    expectLogged("IOROrderedList::pop Asked to pop item off list but no object");
    media.SetCurrentObject(nullptr);
    expectLogged("IOROrderedList::SetCurrentObject Called with no object");
    media.SetCurrentObject(Object(0));
    EXPECT_EQ(media.pop(), 1);
    expectLogged(
        "IOROrderedList::pop Trying to pop IOR list with only global IOR in it, cannot allow.");
    media.push(1.5f);
    media.SetCurrentObject(Object(1));
    EXPECT_EQ(media.pop(), 1);
    expectLogged("IOROrderedList::pop Failed to find object to pop IOR for");

    float ior = 0;
    EXPECT_FALSE(media.remove(nullptr, &ior)); // what surrounds the scene stays
    EXPECT_TRUE(media.remove(Object(0), &ior));
    EXPECT_EQ(ior, 1.5f);
    EXPECT_EQ(media.currentIOR(), 1.1f);

    for (int i = 0; i < 1000; ++i)
        media.push(1.5f);
    EXPECT_LT(media.size(), 1000);
}

TEST(Media, NoiseIsThePublishedOne) {
    const QelNoisePermutation& order = QelNoisePermutation::published();
    EXPECT_NEAR(QelImprovedNoise(order, 3.14, 42, 7), 0.13691995878400012, 1e-15);
    EXPECT_EQ(QelImprovedNoise(order, -5, 300, 1e9), 0);
    EXPECT_NEAR(QelImprovedNoise(order, -0.25, 0.5, 255.75),
                QelImprovedNoise(order, 255.75, 256.5, -0.25), 1e-12);
    EXPECT_EQ(fractalNoise(order, {0.3f, 0.2f, 0.1f, 1}, 2, 2, 0), 0);
    const double x = 0.3f * 17.6, y = 0.2f * 17.6, z = 0.1f * 17.6;
    EXPECT_NEAR(fractalNoise(order, {0.3f, 0.2f, 0.1f, 1}, 2, 3, 2),
                QelImprovedNoise(order, x, y, z) + QelImprovedNoise(order, 3 * x, 3 * y, 3 * z) / 2,
                1e-12);
}

TEST(Media, RandomWordsAreTheReferenceSequence) {
    for (const uint32_t seed : {0u, 5489u}) {
        MersenneTwister words(seed);
        std::mt19937 reference(seed);
        for (int i = 0; i < 2000; ++i)
            ASSERT_EQ(words.nextWord(), reference()) << "word " << i;
    }
}

} // namespace
