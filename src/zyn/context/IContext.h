#pragma once

#include <cstdint>

#include "zyn/core/memory/IAllocator.h"
#include "zyn/core/objects/Ref.h"

namespace ZYN {

class IBackgroundShader;
class ICamera;
class IClipper;
class IFilm;
class IFramebuffer;
class IGeometry;
class IGeometryGroupInst;
class IGeometryInst;
class ILight;
class ILightCollection;
class IPrimitiveCollection;
class IRenderer;
class IScene;
class IShader;
class ITexture;
class ITransformer;

// Creates all objects of the library. Returns null for an unknown class name, one of another kind,
// or without memory.
class IContext : public RefCountedObject {
public:
    virtual Ref<IScene> createScene() = 0;
    virtual Ref<ICamera> createCamera(const char* className) = 0;
    virtual Ref<IFramebuffer> createFramebuffer() = 0;
    virtual Ref<IGeometryInst> createGeometryInst() = 0;
    virtual Ref<IGeometryGroupInst> createGeometryGroupInst() = 0;
    virtual Ref<IGeometry> createGeometry(const char* className) = 0;
    virtual Ref<IShader> createShader(const char* className) = 0;
    virtual Ref<IBackgroundShader> createBackgroundShader(const char* className) = 0;
    virtual Ref<ILightCollection> createLightCollection() = 0;
    virtual Ref<IPrimitiveCollection> createPrimitiveCollection() = 0;
    virtual Ref<ILight> createLight(const char* className) = 0;
    virtual Ref<IRenderer> createRenderer(const char* className) = 0;
    virtual Ref<IFilm> createFilm(const char* className) = 0;
    virtual Ref<ITexture> createTexture(const char* className) = 0;
    virtual Ref<IClipper> createClipper(const char* className) = 0;
    virtual Ref<ITransformer> createTransformer(const char* className) = 0;

    // Between renders only. The budget is in bytes; texels beyond it are dropped at once.
    virtual void setTextureCacheBudget(uint64_t budget) = 0;
    virtual void flushTextureCache() = 0;
};

// The library's entry point. From now on all its memory comes from `allocator`, which must exist
// until the process ends. Null without an allocator or memory.
Ref<IContext> CreateContext(IAllocator* allocator);

} // namespace ZYN
