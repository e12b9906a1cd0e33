/*
 * Puts a small set of calls in front of the ray tracer. A Studio owns one context, one scene, one
 * group and one light collection; models join the group as instances that share the light
 * collection, so lamps may be added before or after them. Backgrounds sit in three slots of the
 * scene, which later calls overwrite. LookFrom only notes the view, and Photograph builds the
 * camera from it, renders the passes into one framebuffer and returns the pixels as floats.
 * Library objects are created through Make, which turns a failure into an exception.
 */
#include "host/samples/Studio.h"

#include <cstdlib>
#include <stdexcept>
#include <utility>

#include "math/QelVector.h"

// What the mesh streams point to. Each one has its own heap block held by fArrays, so its address
// stays the same when more models are added.
struct Studio::Arrays {
    Shape shape;
    std::vector<uint32_t> faceFlags;
};

namespace {

using ZYN::Ref;

class HeapAllocator : public ZYN::IAllocator {
public:
    // Out of memory, this hands on malloc's null.
    void* allocate(uint64_t size) override { return std::malloc(size); }
    void deallocate(void* block) override { std::free(block); }
};

// Takes directions of the scene to those of an image whose upper edge shows the zenith, and whose
// middle lies in the direction of -z. One sees it from inside as it is, not mirrored.
constexpr float kUpright[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1};

// Paints the texels that the library asks for.
class Painter : public ZYN::ITexture2D::ICallback {
public:
    // Keeps the painting for later calls, so it must not refer to locals of the function that
    // passed it.
    Painter(int width, int height, Painting painting)
        : fWidth(width), fHeight(height), fPainting(std::move(painting)) {}

    bool loadRegion(const ZYN::TextureRequest& request, ZYN::ITexture2D::ICallbackHandler* handler,
                    bool) override {
        std::vector<Color> texels;
        for (int y = request.mnY; y < request.mnY + request.mnHeight; y++) {
            for (int x = request.mnX; x < request.mnX + request.mnWidth; x++)
                texels.push_back(fPainting((x + 0.5f) / fWidth, (y + 0.5f) / fHeight));
        }
        // The texels lie row after row without gaps, so the pitch is the width of the request, not
        // that of the image.
        handler->setPixels(sizeof(Color), request.mnWidth * int(sizeof(Color)), texels.data());
        return true;
    }

private:
    const int fWidth;
    const int fHeight;
    const Painting fPainting;
};

Ref<ZYN::IContext> NewContext() {
    static HeapAllocator allocator; // the library keeps it
    return ZYN::CreateContext(&allocator);
}

// A camera's own axes as rows, then its place. It looks along its negative z axis.
void PlaceCamera(const QelVector3& eye, const QelVector3& at, ZYN::IConstTransformer* transformer) {
    // Points from the target to the eye, as the camera looks the other way along its z axis. An
    // eye at {0, 0, 9} looking at the origin gets back = z, right = x and up = y.
    const QelVector3 back = Normalized(eye - at);
    // The eye must not be straight above or below the target: the cross product would be 0 and
    // have no direction.
    const QelVector3 right = Normalized(Cross({0, 1, 0}, back));
    const QelVector3 up = Cross(back, right);
    const float rows[16] = {right.x, right.y, right.z, 0, up.x,  up.y,  up.z,  0,
                            back.x,  back.y,  back.z,  0, eye.x, eye.y, eye.z, 1};
    transformer->setMatrix(rows, false);
}

} // namespace

template <class Interface>
Ref<Interface> Studio::Make(Ref<Interface> object, const char* what) const {
    // `what` ends the sentence of the message, as in "can't make a mesh".
    if (!object) throw std::runtime_error(std::string("The ray tracer can't make a ") + what);
    return object;
}

// Members are set up in the order of their declaration, so fContext has to be declared ahead of
// the others that are made from it.
Studio::Studio()
    : fContext(Make(NewContext(), "context")),
      fScene(Make(fContext->createScene(), "scene")),
      fRoot(Make(fContext->createGeometryGroupInst(), "group")),
      fLights(Make(fContext->createLightCollection(), "light collection")) {
    fScene->setRoot(fRoot);
    // Black with alpha 0, which stays where a scene sets nothing else.
    SetBackground({0, 0, 0, 0});
}

// What shiny surfaces reflect where a ray leaves the scene.
void Studio::SetReflectedSurroundings(const Material& material, const Ref<ZYN::ITexture2D>& image) {
    // The first turns the image where it is looked up, the second where a ray ends in it.
    material->setParameter("EnvironmentTransform", kUpright, 16);
    material->setParameter("EnvironmentTransformLinearArray", kUpright, 16);
    // Only the image differs between materials. The same kUpright goes to the background in
    // AddSurroundings, so reflections line up with what is seen behind the model.
    material->setParameter("EnvironmentTexture", image);
}

Studio::Material Studio::MakeMaterial(const Color& diffuse) {
    Material material = Make(fContext->createShader("QuillmereUberShader"), "material");
    material->setParameter("Diffuse", diffuse.data(), 4);
    // A new material is matte: neither highlights nor reflections until the caller sets these
    // parameters again.
    material->setParameter("Specular", 0.0f, 0.0f, 0.0f, 1.0f);
    material->setParameter("Reflection", 0.0f, 0.0f, 0.0f, 0.0f);
    return material;
}

Ref<ZYN::ITexture2D> Studio::Paint(int width, int height, Painting painting) {
    const Ref<ZYN::ITexture2D> texture(Make(fContext->createTexture("Texture2D4f"), "texture"));
    texture->setSize(width, height);
    // From here on the painting runs in Painter::loadRegion, for the regions that are asked for,
    // possibly after the caller has returned.
    texture->setCallback(new Painter(width, height, std::move(painting)));
    return texture;
}

Studio::Model Studio::MakeModel(Shape shape, uint32_t faceFlags) {
    // Goes into fArrays first and is filled there, so the streams below get pointers into arrays
    // that stay.
    Arrays& arrays = *fArrays.emplace_back(std::make_shared<Arrays>());
    arrays.shape = std::move(shape);
    const size_t faces = arrays.shape.triangles.size() / 3;
    // One word for each triangle, all with the same flags.
    arrays.faceFlags.assign(faces, faceFlags);

    const Ref<ZYN::ITriangleMesh> mesh(Make(fContext->createGeometry("TriangleMesh"), "mesh"));
    // The vertex count holds for all vertex streams, so an array that isn't empty needs as many
    // entries as there are positions.
    mesh->setCounts(int32_t(arrays.shape.positions.size()), int32_t(faces));
    const auto setStream = [&](ZYN::VERTEX_ATTRIBUTE attribute, int components, const auto& array) {
        // Shapes from files come without tangents and texture coordinates; a stream without data
        // is left out rather than set to nothing.
        if (!array.empty()) mesh->setVertexStream(attribute, components, ZYN::FLOAT, array.data());
    };
    setStream(ZYN::VERTEX_POSITION, 3, arrays.shape.positions);
    setStream(ZYN::VERTEX_NORMAL, 3, arrays.shape.normals);
    setStream(ZYN::VERTEX_TANGENT, 3, arrays.shape.tangents);
    setStream(ZYN::VERTEX_BINORMAL, 3, arrays.shape.binormals);
    setStream(ZYN::VERTEX_TEXCOORD0, 2, arrays.shape.texCoords);
    mesh->setFaceStream(ZYN::FACE_INDICES, 3, ZYN::UINT, arrays.shape.triangles.data());
    mesh->setFaceStream(ZYN::FACE_FLAGS, 1, ZYN::UINT, arrays.faceFlags.data());
    return mesh;
}

Ref<ZYN::IGeometryInst> Studio::AddInstance(const Model& model, const Material& material) {
    const auto instance = Make(fContext->createGeometryInst(), "model");
    instance->setGeometry(model);
    instance->setShader(material);
    // The collection is shared, not copied per model: builders add their lamps after placing the
    // models.
    instance->setLightCollection(fLights);
    fRoot->addChild(instance);
    return instance;
}

void Studio::Place(const Model& model, const Material& material, const QelVector3& at,
                   float turnDegrees, float scale) {
    const Ref<ZYN::IConstTransformer> transformer(
        Make(fContext->createTransformer("ConstTransformer"), "transformer"));
    // Moving and turning can't be swapped freely. A box at x = 3 turned by 60 degrees is meant to
    // turn on its own spot and not to swing around the scene's origin.
    transformer->translate(at.x, at.y, at.z);
    transformer->rotate(turnDegrees, 0, 1, 0);
    transformer->scale(scale, scale, scale);
    AddInstance(model, material)->setTransformer(transformer);
}

void Studio::PlaceShadowCatcher(Shape shape, const Material& material) {
    // These flags replace the usual ones and name no casting of shadows. There is no transformer
    // either, so the shape stays where its own coordinates put it.
    AddInstance(MakeModel(std::move(shape), ZYN::FACE_RECEIVES_SHADOWS | ZYN::FACE_SHADOW_CATCHER),
                material);
}

void Studio::AddLamp(const QelVector3& position, float radius, const Color& color) {
    const Ref<ZYN::IPointLight> lamp(Make(fContext->createLight("PointLight"), "lamp"));
    lamp->setPosition(position.x, position.y, position.z);
    // The alpha of the colour isn't used.
    lamp->setColor(color[0], color[1], color[2]);
    // A lamp with a size has soft edges to its shadows, the softer the larger the radius.
    lamp->setRadius(radius);
    lamp->setCastsShadows(true);
    lamp->setTransparentShadows(true);
    fLights->addLight(lamp);
}

void Studio::AddSurroundings(const Ref<ZYN::ITexture2D>& image, bool isSeen) {
    const auto background =
        Make(fContext->createBackgroundShader("SphereMapBackground"), "background");
    background->setParameter("Environment Map", image);
    background->setParameter("Use Constant Color", false);
    background->setParameter("EnvironmentTransform", kUpright, 16);
    // Slot 0 is what the camera sees directly. When the image isn't to be seen, the earlier
    // background stays there, while the other two slots change.
    if (isSeen) fScene->setBackground0(background);
    fScene->setBackground1(background);
    fScene->setBackground2(background);

    const Ref<ZYN::ISphericalEnvIBLLight> light(
        Make(fContext->createLight("SphericalEnvIBLLight"), "environment light"));
    // The light takes its image from the background and so is turned by the same transform.
    light->setBackground(background);
    // Highlights would puzzle the viewer without a visible source.
    light->setParameter("Evaluate Highlights", isSeen);
    fLights->addLight(light);
}

// Emissive materials alone don't enter the collection that the models are lit by; this adds the
// light of the scene's glowing meshes to it.
void Studio::AddGlowingSurfaces() { fLights->addLight(fScene->getMeshLight()); }

void Studio::SetBackground(const Color& color) {
    const auto background =
        Make(fContext->createBackgroundShader("ConstantColorBackground"), "background");
    background->setParameter("Background Color", color.data(), 4);
    // Fills all three slots and so replaces images from an earlier AddSurroundings there. The
    // light made from such an image stays in fLights.
    fScene->setBackground0(background);
    fScene->setBackground1(background);
    fScene->setBackground2(background);
}

void Studio::LookFrom(const QelVector3& eye, const QelVector3& at, float fieldOfView) {
    // Only noted here: the last call before Photograph counts.
    fEye = eye;
    fAt = at;
    fFieldOfView = fieldOfView;
}

std::vector<float> Studio::Photograph(int width, int height, int passes) {
    const Ref<ZYN::IConstTransformer> place(
        Make(fContext->createTransformer("ConstTransformer"), "transformer"));
    PlaceCamera(fEye, fAt, place.get());
    const Ref<ZYN::IPerspectiveCamera> camera(
        Make(fContext->createCamera("PerspectiveCamera"), "camera"));
    // The image's first row is the window's bottom, so the window stands on its head.
    camera->set(fFieldOfView, -float(width) / height, 0.01f, 1000, 0, 0);
    camera->setTransformer(place);
    fScene->setCamera(camera);

    const auto framebuffer = Make(fContext->createFramebuffer(), "framebuffer");
    if (!framebuffer->setSizeAndFormat(width, height, ZYN::LAYOUT_RGBA, ZYN::FLOAT, nullptr, 0))
        throw std::runtime_error("No memory for the picture");
    const auto film = Make(fContext->createFilm("FilmBoxFilter1x1Inc"), "film");
    const auto renderer = Make(fContext->createRenderer("DefaultRayTracer"), "renderer");
    renderer->setFilm(film);
    renderer->setFramebuffer(framebuffer);
    // Each pass adds a sample to every pixel.
    for (int pass = 0; pass < passes; pass++) {
        // The first pass starts afresh, and later ones blend into what the framebuffer holds, with
        // the number of the pass for the weighting. So there must be at least one pass, and they
        // must run in this order.
        film->setBlending(pass > 0);
        film->setBlendIteration(pass);
        if (renderer->render({.mpScene = fScene.get()}) != ZYN::RenderResult::Done)
            throw std::runtime_error("The ray tracer can't render the scene");
    }
    // Only once, after the last pass: the passes blend colours that are multiplied by alpha, and
    // dividing in between would spoil the sum.
    framebuffer->unpremultiplyAlpha();
    const float* pixels = static_cast<const float*>(framebuffer->getPixels());
    // Copies the pixels, because the framebuffer is released on return. The cast keeps the product
    // from overflowing an int: 30000 x 30000 pixels have 3.6 billion floats.
    return {pixels, pixels + size_t(width) * height * 4};
}
