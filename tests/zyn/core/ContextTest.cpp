/*
 * Tests the library through its context, as a client uses it. Kinds pairs each create operation
 * with the names it accepts, and two tests try names against that table. MakeScene builds a small
 * scene for a whole render, after which the allocator must have everything back; the context and
 * its objects therefore live in an inner scope that ends before the check. Further tests cover the
 * list of registered classes, the choice of the allocator, and the processor, time and random
 * number services.
 */
#include "zyn/context/IContext.h"

#include <gtest/gtest.h>

#include <cstring>
#include <ctime>
#include <functional>
#include <sstream>
#include <vector>

#include "../CountingAllocator.h"
#include "../textures/TestImage.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/context/ProcessorRecord.h"
#include "zyn/core/Random.h"
#include "zyn/core/Time.h"
#include "zyn/zyn.h"

namespace {

using namespace ZYN;

// An operation of the context, and the classes that it makes.
struct Kind {
    // Returns the common base class, so that operations with different interfaces fit into one
    // table.
    std::function<Ref<RefCountedObject>(IContext&, const char*)> create;
    std::vector<const char*> classes;
};

// Finds the interface from the type of the member function. The lambda names its return type
// because it has to convert the specific reference to the common one.
template <class Interface>
Kind KindOf(Ref<Interface> (IContext::*create)(const char*), std::vector<const char*> classes) {
    return {[create](IContext& context, const char* name) -> Ref<RefCountedObject> {
                return (context.*create)(name);
            },
            std::move(classes)};
}

const std::vector<Kind>& Kinds() {
    // Built at the first call and kept. The test below compares addresses of entries from separate
    // calls, so each call has to return the same vector.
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
    {
        const Ref<IContext> context = CreateContext(&allocator);
        // Tries each name with each operation. An object may come back just where the operation
        // and the owner of the name are the same entry.
        for (const Kind& owner : Kinds())
            for (const char* name : owner.classes)
                for (const Kind& kind : Kinds())
                    EXPECT_EQ(bool(kind.create(*context, name)), &kind == &owner) << name;
    }
    EXPECT_TRUE(allocator.mBlocks.empty());
}

TEST(Context, ListsItsClassesWithTheirParents) {
    std::ostringstream list;
    list << ObjectFactory();
    // Each line leads from the outermost parent to the class, and the lines are sorted by the
    // class's own name in byte order, which puts ConstVelocityTransformer before
    // ConstantColorBackground. BackgroundShader is listed although no operation makes it.
    EXPECT_EQ(list.str(), R"(Factory Registered Types:
	Asset::BackgroundShader
	Asset::BaseLight::Light::BounceLight
	Asset::Clipper::ClippingPlane
	Asset::Shader::BaseOpenGL::CompleteOpenGL
	Asset::Shader::CompleteOpenGLTextured
	Asset::Shader::CompleteOpenGLTexturedBumped
	Asset::Transformer::ConstTransformer
	Asset::Transformer::ConstVelocityTransformer
	Asset::BackgroundShader::ConstantColorBackground
	Asset::Camera::CylindricalEnvCamera
	Asset::Renderer::DefaultRayTracer
	Asset::BaseLight::Light::DirectionalLight
	Asset::BackgroundShader::EnvironmentMapBackground
	Asset::Film::FilmBoxFilter1x1
	Asset::Film::FilmBoxFilter1x1Inc
	Asset::Film::FilmBoxFilter2Nx2N
	Asset::Film::FilmBoxFilter2x2
	Asset::Film::FilmMitchellFilter8x
	Asset::Film::FilmMitchellFilterNxM
	Asset::BaseLight::Light::MeshLight
	Asset::Camera::OrthographicCamera
	Asset::Camera::PerspectiveCamera
	Asset::BaseLight::Light::PointLight
	Asset::Transformer::QuantumTransformer
	Asset::Shader::QuillmereFaceIDShader
	Asset::Shader::QuillmereUberShader
	Asset::Shader::QuillmereUnshadedColorShader
	Asset::BackgroundShader::SphereMapBackground
	Asset::Camera::SphericalEnvCamera
	Asset::BaseLight::Light::SphericalEnvIBLLight
	Asset::BaseLight::Light::SpotLight
	Asset::Texture::Texture2D::Texture2D1f
	Asset::Texture::Texture2D::Texture2D1ub
	Asset::Texture::Texture2D::Texture2D2f
	Asset::Texture::Texture2D::Texture2D2ub
	Asset::Texture::Texture2D::Texture2D4f
	Asset::Texture::Texture2D::Texture2D4ub
	Asset::Geometry::TriangleMesh
)");
}

// Sees a textured square under a lamp and a map of the surroundings.
Ref<IScene> MakeScene(IContext& context, ITriangleMesh* square) {
    using Image = TestImage<float4>;
    // Red rises from 0 at the left to just below 1, while blue is 1 throughout, so a pixel of this
    // image has more blue than red.
    const Ref<Image> image(
        new Image(300, 300, [](int32_t x, int32_t) { return float4(x / 300.0f, 0.5f, 1, 1); }));
    const Ref<ITexture2D> texture = CreateTexture(context, "Texture2D4f", image);
    // The one texture serves as the diffuse color, as the reflected environment and as the
    // background, so the render goes through each of these uses.
    const Ref<IShader> shader = context.createShader("QuillmereUberShader");
    shader->setParameter("DiffuseTexture", texture);
    shader->setParameter("EnvironmentTexture", texture);

    const Ref<IBackgroundShader> surroundings =
        context.createBackgroundShader("SphereMapBackground");
    surroundings->setParameter("Environment Map", texture);
    surroundings->setParameter("Use Constant Color", false);
    const Ref<ISphericalEnvIBLLight> sky(context.createLight("SphericalEnvIBLLight"));
    sky->setBackground(surroundings);
    const Ref<IPointLight> lamp(context.createLight("PointLight"));
    lamp->setPosition(0.5f, 0.5f, 2);
    lamp->setCastsShadows(true);
    const Ref<ILightCollection> lights = context.createLightCollection();
    lights->addLight(lamp);
    lights->addLight(sky);

    const Ref<IGeometryInst> instance = context.createGeometryInst();
    instance->setGeometry(square);
    instance->setShader(shader);
    instance->setLightCollection(lights);
    const Ref<IGeometryGroupInst> root = context.createGeometryGroupInst();
    root->addChild(instance);

    const Ref<IConstTransformer> place(context.createTransformer("ConstTransformer"));
    // Puts the camera 3 above the middle of the unit square, looking down on it. At 30 degrees it
    // sees 2 * 3 * tan(15 degrees), about 1.6, so the square fits with a margin and covers the
    // middle pixel.
    place->translate(0.5f, 0.5f, 3);
    const Ref<IPerspectiveCamera> camera(context.createCamera("PerspectiveCamera"));
    camera->set(30, 1, 0.01f, 100, 0, 0);
    camera->setTransformer(place);
    const Ref<IScene> scene = context.createScene();
    scene->setRoot(root);
    scene->setCamera(camera);
    scene->setBackground0(surroundings);
    // The local references end here, and the scene has to keep its parts alive through its root,
    // camera and background.
    return scene;
}

TEST(Context, GivesAllMemoryBackAfterARender) {
    // Both arrays are declared outside the inner scope, so they outlive the mesh that is given
    // their addresses.
    const float positions[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0};
    const uint32_t faces[] = {0, 1, 2, 0, 2, 3};
    CountingAllocator allocator;
    {
        const Ref<IContext> context = CreateContext(&allocator);
        const Ref<ITriangleMesh> square(context->createGeometry("TriangleMesh"));
        square->setCounts(4, 2);
        square->setVertexStream(VERTEX_POSITION, 3, FLOAT, positions);
        // The positions serve as texture coordinates too: x and y run from 0 to 1 over the square,
        // which lays the image on it once.
        square->setVertexStream(VERTEX_TEXCOORD0, 3, FLOAT, positions);
        square->setFaceStream(FACE_INDICES, 3, UINT, faces);
        const Ref<IScene> scene = MakeScene(*context, square.get());

        const Ref<IFramebuffer> framebuffer = context->createFramebuffer();
        ASSERT_TRUE(framebuffer->setSizeAndFormat(64, 64, LAYOUT_RGBA, FLOAT));
        const Ref<IRenderer> renderer = context->createRenderer("DefaultRayTracer");
        renderer->setFramebuffer(framebuffer);
        renderer->setFilm(context->createFilm("FilmBoxFilter1x1Inc"));
        ASSERT_EQ(renderer->render({.mpScene = scene.get()}), RenderResult::Done);
        // Pixel (32, 32) is number 32 * 64 + 32 = 2080, and with four floats for each it starts at
        // float 8320.
        const float* middle = static_cast<float*>(framebuffer->getPixels()) + (32 * 64 + 32) * 4;
        EXPECT_GT(middle[2], middle[0]); // the texture is blue there
        EXPECT_GT(middle[0], 0);
    }
    // By now the last references to the scene, the renderer and the context are gone, so a block
    // that remains was leaked.
    EXPECT_TRUE(allocator.mBlocks.empty());
    EXPECT_EQ(allocator.mnForeignBlocks, 0);
}

TEST(Context, NamesThatMakeNothing) {
    CountingAllocator allocator;
    const Ref<IContext> context = CreateContext(&allocator);
    // Abstract classes can't be made by name, not even BackgroundShader, which is registered, and
    // the case of the letters counts.
    for (const Kind& kind : Kinds())
        for (const char* name : {"", "BackgroundShader", "Camera", "BaseOpenGL", "trianglemesh"})
            EXPECT_FALSE(kind.create(*context, name)) << name;
}

TEST(Context, NeedsAnAllocatorAndInstallsIt) {
    CountingAllocator before;
    // A refused call must leave the installed allocator in place.
    EXPECT_FALSE(CreateContext(nullptr));
    EXPECT_EQ(gAllocator, &before);
    CountingAllocator client;
    // The client's constructor has already installed it, so the pointer is cleared to show that
    // CreateContext does so by itself. It stays installed after the temporary context is gone.
    gAllocator = nullptr;
    EXPECT_TRUE(CreateContext(&client));
    EXPECT_EQ(gAllocator, &client);
}

TEST(Services, TheProcessorTellsWhatItCanDo) {
    const ProcessorRecord& record = GetProcessorRecord();
    // The processor's vendor name has 12 characters, so this also checks the terminator behind
    // them.
    EXPECT_EQ(std::strlen(record.mVendor), 12u);
    EXPECT_TRUE(record.hasFeature(FEATURE_SSE2));
    // Numbers that name no known feature, negative ones among them, give false.
    EXPECT_FALSE(record.hasFeature(3) || record.hasFeature(-1));
}

TEST(Services, TimeAndRandomNumbers) {
    // The C library counts whole seconds, and the clock can move on between the two calls, so 2
    // seconds are allowed.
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
    // The values go from 0 to 32767. Among 100000 draws about 60 fall into the 20 values at either
    // end, so both ends should be reached.
    EXPECT_TRUE(low >= 0 && low < 20 && high <= 32767 && high > 32747);
    // The mean is 32767 / 2. The average of this many draws has a standard deviation of about 30,
    // so 150 allows for five of them.
    EXPECT_NEAR(sum / 100000, 16383.5, 150);
    // The same seed has to start the same sequence again, however many numbers were drawn in
    // between.
    SeedRandom15(7);
    EXPECT_TRUE(Random15() == first && Random15() == second);
}

} // namespace
