/*
 * Implements the client's interface on top of two members that live as long as the context: the
 * table of classes that can be made by name, and the cache that its textures share. Each context
 * has its own pair.
 */
#pragma once

#include "zyn/context/IContext.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/textures/TextureCache.h"

namespace ZYN {

class Context final : public IContext {
public:
    Ref<IScene> createScene() override;
    Ref<ICamera> createCamera(const char* className) override;
    Ref<IFramebuffer> createFramebuffer() override;
    Ref<IGeometryInst> createGeometryInst() override;
    Ref<IGeometryGroupInst> createGeometryGroupInst() override;
    Ref<IGeometry> createGeometry(const char* className) override;
    Ref<IShader> createShader(const char* className) override;
    Ref<IBackgroundShader> createBackgroundShader(const char* className) override;
    Ref<ILightCollection> createLightCollection() override;
    Ref<IPrimitiveCollection> createPrimitiveCollection() override;
    Ref<ILight> createLight(const char* className) override;
    Ref<IRenderer> createRenderer(const char* className) override;
    Ref<IFilm> createFilm(const char* className) override;
    Ref<ITexture> createTexture(const char* className) override;
    Ref<IClipper> createClipper(const char* className) override;
    Ref<ITransformer> createTransformer(const char* className) override;
    void setTextureCacheBudget(uint64_t budget) override;
    void flushTextureCache() override;

private:
    // Creates an object of the named class if it is a kind of Class.
    template <class Class, class Interface>
    Ref<Interface> createAsset(const char* className) const;

    // Filled by its constructor and constant from then on, so the set of names can't change during
    // a context's life.
    const ObjectFactory mObjectFactory;
    // Only the pointer is constant. The budget and flush calls still change the cache, and the
    // textures created earlier keep using the same one.
    const Ref<TextureCache> mpTextureCache{new TextureCache};
};

} // namespace ZYN
