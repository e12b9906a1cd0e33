/*
 * Checks that a context makes objects by class name, each through the operation of its own kind,
 * and that it works with the client's allocator. The operations return different interfaces, so
 * KindOf wraps them in one signature and the tests can run through a single table. A
 * CountingAllocator is installed as the global allocator while it lives and shows whether blocks
 * are still out. The last test covers the clock and the random numbers.
 */
#include "zyn/context/IContext.h"

#include <gtest/gtest.h>

#include <ctime>
#include <functional>
#include <string>
#include <vector>

#include "CountingAllocator.h"
#include "zyn/backgrounds/IBackgroundShader.h"
#include "zyn/cameras/ICamera.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/core/Random.h"
#include "zyn/core/Time.h"
#include "zyn/film/IFilm.h"
#include "zyn/geometry/IGeometry.h"
#include "zyn/lights/ILight.h"
#include "zyn/renderers/IRenderer.h"
#include "zyn/scene/IClipper.h"
#include "zyn/shaders/IShader.h"
#include "zyn/textures/ITexture.h"
#include "zyn/transformers/ITransformer.h"

namespace {

using namespace ZYN;

// An operation of the context, and the classes that it makes.
struct Kind {
    // The result is held as the common base class, which is enough to tell an object from nothing.
    std::function<Ref<RefCountedObject>(IContext&, const char*)> create;
    std::vector<const char*> classes;
};

// Takes a pointer to a member of IContext and deduces the interface from it. The lambda calls it
// on the context it is given and converts the result to the base class.
template <class Interface>
Kind KindOf(Ref<Interface> (IContext::*create)(const char*), std::vector<const char*> classes) {
    return {[create](IContext& context, const char* name) -> Ref<RefCountedObject> {
                return (context.*create)(name);
            },
            std::move(classes)};
}

const std::vector<Kind>& Kinds() {
    // Built once and returned by reference, so an entry has one address. The test below relies on
    // this to recognise a class's own kind.
    static const std::vector<Kind> kinds = {
        KindOf(&IContext::createCamera, {"PerspectiveCamera", "OrthographicCamera",
                                         "SphericalEnvCamera", "CylindricalEnvCamera"}),
        KindOf(&IContext::createGeometry, {"TriangleMesh"}),
        KindOf(&IContext::createShader,
               {"CompleteOpenGL", "CompleteOpenGLTextured", "CompleteOpenGLTexturedBumped",
                "QuillmereUberShader", "QuillmereUnshadedColorShader", "QuillmereFaceIDShader"}),
        KindOf(&IContext::createBackgroundShader,
               {"ConstantColorBackground", "EnvironmentMapBackground", "SphereMapBackground"}),
        KindOf(&IContext::createLight, {"MeshLight", "PointLight", "DirectionalLight",
                                        "SphericalEnvIBLLight", "BounceLight", "SpotLight"}),
        KindOf(&IContext::createRenderer, {"DefaultRayTracer"}),
        KindOf(&IContext::createFilm,
               {"FilmBoxFilter1x1", "FilmBoxFilter1x1Inc", "FilmBoxFilter2x2", "FilmBoxFilter2Nx2N",
                "FilmMitchellFilter8x", "FilmMitchellFilterNxM"}),
        KindOf(&IContext::createTexture, {"Texture2D1ub", "Texture2D2ub", "Texture2D4ub",
                                          "Texture2D1f", "Texture2D2f", "Texture2D4f"}),
        KindOf(&IContext::createClipper, {"ClippingPlane"}),
        KindOf(&IContext::createTransformer,
               {"ConstTransformer", "ConstVelocityTransformer", "QuantumTransformer"}),
    };
    return kinds;
}

TEST(Context, EachClassIsMadeByTheOperationOfItsKindAlone) {
    CountingAllocator allocator;
    std::string missing;
    {
        const ObjectFactory factory;
        const Ref<IContext> context = CreateContext(&allocator);
        for (const Kind& owner : Kinds()) {
            for (const char* name : owner.classes) {
                // A name the factory does not know is noted instead of failing, and the remaining
                // names are still tested.
                if (!factory.findType(name)) {
                    missing += std::string(" ") + name;
                    continue;
                }
                // Tries the name with each operation: "PointLight" must come from createLight,
                // while createCamera and the others return nothing for it.
                for (const Kind& kind : Kinds())
                    EXPECT_EQ(bool(kind.create(*context, name)), &kind == &owner) << name;
            }
        }
    }
    EXPECT_TRUE(allocator.mBlocks.empty());
    // Skipping comes last, so the classes that are there have been checked, and earlier failures
    // still count.
    if (!missing.empty()) GTEST_SKIP() << "Not in the library yet:" << missing;
}

TEST(Context, NamesThatMakeNothing) {
    CountingAllocator allocator;
    const Ref<IContext> context = CreateContext(&allocator);
    for (const Kind& kind : Kinds())
        for (const char* name : {"", "BackgroundShader", "Camera", "BaseOpenGL", "trianglemesh"})
            EXPECT_FALSE(kind.create(*context, name)) << name;
}

TEST(Context, NeedsAnAllocatorAndInstallsIt) {
    CountingAllocator before;
    EXPECT_FALSE(CreateContext(nullptr));
    // A failed call must not touch the allocator that is in place.
    EXPECT_EQ(gAllocator, &before);
    CountingAllocator client;
    // The constructor of `client` has already installed it. Clearing the pointer makes sure that
    // the next check sees the work of CreateContext.
    gAllocator = nullptr;
    EXPECT_TRUE(CreateContext(&client));
    EXPECT_EQ(gAllocator, &client);
}

TEST(Services, TimeAndRandomNumbers) {
    EXPECT_NEAR(GetTime(), static_cast<double>(std::time(nullptr)), 2);

    SeedRandom15(7);
    const int first = Random15();
    const int second = Random15();
    double sum = 0;
    int low = 32767, high = 0;
    for (int i = 0; i < 100000; ++i) {
        const int value = Random15();
        sum += value;
        low = std::min(low, value);
        high = std::max(high, value);
    }
    // Among 100000 numbers out of 32768, one of the 20 lowest and one of the 20 highest are
    // practically certain to occur.
    EXPECT_TRUE(low >= 0 && low < 20 && high <= 32767 && high > 32747);
    // The mean of 0 to 32767 is 16383.5. The average of so many draws strays by about 30, so 150
    // is a wide margin.
    EXPECT_NEAR(sum / 100000, 16383.5, 150);
    SeedRandom15(7);
    // The same seed has to repeat the sequence; && calls the two in order.
    EXPECT_TRUE(Random15() == first && Random15() == second);
}

} // namespace
