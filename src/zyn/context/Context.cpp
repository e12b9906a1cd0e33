/*
 * Hands out the library's objects, after CreateContext() has checked that the library can run at
 * all. Classes chosen by name go through the object factory, which also checks their kind. Scenes,
 * instances, collections and framebuffers have one class each and are made directly. Textures and
 * scenes get something more before they are returned: the context's texture cache and a mesh
 * light.
 */
#include "zyn/context/Context.h"

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/cameras/Camera.h"
#include "zyn/context/ProcessorRecord.h"
#include "zyn/film/Film.h"
#include "zyn/framebuffer/Framebuffer.h"
#include "zyn/geometry/Geometry.h"
#include "zyn/instances/GeometryGroupInst.h"
#include "zyn/instances/GeometryInst.h"
#include "zyn/lighting/Light.h"
#include "zyn/lighting/LightCollection.h"
#include "zyn/ray/Shader.h"
#include "zyn/rayquery/Clipper.h"
#include "zyn/renderers/Renderer.h"
#include "zyn/scene/PrimitiveCollection.h"
#include "zyn/scene/Scene.h"
#include "zyn/textures/Texture2D.h"
#include "zyn/transformers/Transformer.h"

namespace ZYN {

Ref<IContext> CreateContext(IAllocator* allocator) {
    // A processor without SSE2 gets null just like a missing allocator, so a client can't tell the
    // two apart from the result.
    if (!allocator || !GetProcessorRecord().hasFeature(FEATURE_SSE2)) return nullptr;
    try {
        Ref<IContext> context(new Context);
        gAllocator = allocator;
        return context;
    } catch (...) {
        // Building the context fills the factory's map, which may throw. No exception reaches the
        // client; it sees null.
        return nullptr;
    }
}

template <class Class, class Interface>
Ref<Interface> Context::createAsset(const char* className) const {
    // The kind is decided by the type records, not by the C++ classes: "PerspectiveCamera" passes
    // for createCamera() because its record names Camera as its parent.
    return Ref<Interface>(mObjectFactory.createOfType(className, Class::staticType()));
}

Ref<ICamera> Context::createCamera(const char* className) {
    return createAsset<Camera, ICamera>(className);
}

Ref<IGeometry> Context::createGeometry(const char* className) {
    return createAsset<Geometry, IGeometry>(className);
}

Ref<IShader> Context::createShader(const char* className) {
    return createAsset<Shader, IShader>(className);
}

Ref<IBackgroundShader> Context::createBackgroundShader(const char* className) {
    return createAsset<BackgroundShader, IBackgroundShader>(className);
}

Ref<ILight> Context::createLight(const char* className) {
    return createAsset<Light, ILight>(className);
}

Ref<IRenderer> Context::createRenderer(const char* className) {
    return createAsset<Renderer, IRenderer>(className);
}

Ref<IFilm> Context::createFilm(const char* className) {
    return createAsset<Film, IFilm>(className);
}

Ref<ITexture> Context::createTexture(const char* className) {
    const Ref<Texture2D> texture(mObjectFactory.createOfType(className, Texture2D::staticType()));
    // This needs the Texture2D, so the method doesn't use createAsset(). An unknown name leaves
    // nothing to give the cache to.
    if (texture) texture->setTextureCache(mpTextureCache);
    return texture;
}

Ref<IClipper> Context::createClipper(const char* className) {
    return createAsset<Clipper, IClipper>(className);
}

Ref<ITransformer> Context::createTransformer(const char* className) {
    return createAsset<Transformer, ITransformer>(className);
}

Ref<IScene> Context::createScene() {
    const Ref<IScene> scene(new Scene);
    // The light is found by name, so MeshLight must stay in ObjectFactory's list. The scene is
    // returned whether or not the light could be made.
    if (scene) scene->setMeshLight(Ref<IMeshLight>(createLight("MeshLight")));
    return scene;
}

// An instance needs its render-tree node.
template <class Instance>
static Ref<Instance> createInstance() {
    const Ref<Instance> instance(new Instance);
    // When the node is missing, the local Ref lets go of the incomplete instance, and the client
    // gets null as it does without memory.
    return instance && instance->getFirstNode() ? instance : nullptr;
}

Ref<IGeometryInst> Context::createGeometryInst() { return createInstance<GeometryInst>(); }

Ref<IGeometryGroupInst> Context::createGeometryGroupInst() {
    return createInstance<GeometryGroupInst>();
}

Ref<ILightCollection> Context::createLightCollection() { return new LightCollection; }

Ref<IPrimitiveCollection> Context::createPrimitiveCollection() { return new PrimitiveCollection; }

Ref<IFramebuffer> Context::createFramebuffer() { return new Framebuffer; }

void Context::setTextureCacheBudget(uint64_t budget) { mpTextureCache->setBudget(budget); }

void Context::flushTextureCache() { mpTextureCache->flush(); }

} // namespace ZYN
