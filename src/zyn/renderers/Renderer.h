#pragma once

#include "zyn/core/objects/Asset.h"
#include "zyn/core/objects/TimeStampedObject.h"
#include "zyn/core/parameters/ParameterCollection.h"
#include "zyn/film/Film.h"
#include "zyn/framebuffer/Framebuffer.h"
#include "zyn/renderers/IRenderer.h"

namespace ZYN {

class Scene;

// Base of the renderers: owns film and framebuffer, and checks requests.
class Renderer : public Asset,
                 public ParameterCollection,
                 public TimeStampedObject,
                 public virtual IRenderer {
    ZYN_ASSET_TYPE(Renderer, Asset)

public:
    Renderer(); // makes a FilmBoxFilter1x1

    void setFilm(const Ref<IFilm>& film) override;
    Ref<IFilm> getFilm() const override;
    void setFramebuffer(const Ref<IFramebuffer>& framebuffer) override;
    Ref<IFramebuffer> getFramebuffer() const override;
    RenderResult render(const Ref<IScene>& scene, int32_t x, int32_t y, int32_t width,
                        int32_t height, int32_t frameX, int32_t frameY, int32_t frameWidth,
                        int32_t frameHeight, const Ref<IProgressCallback>& progress = nullptr,
                        const IRect2D* region = nullptr, const IRect2D* region2 = nullptr) override;
    RenderResult render(const RenderRequest& request) override;

protected:
    // The request has been checked, and `scene` is its scene. Throws std::bad_alloc without memory.
    virtual RenderResult renderScene(Scene& scene, const RenderRequest& request) = 0;

    Ref<Film> mpFilm;
    Ref<Framebuffer> mpFramebuffer;
};

} // namespace ZYN
