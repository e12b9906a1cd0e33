#pragma once

#include "zyn/core/objects/Ref.h"
#include "zyn/film/IFilm.h"
#include "zyn/framebuffer/IFramebuffer.h"
#include "zyn/renderers/RenderRequest.h"
#include "zyn/renderers/RenderResult.h"
#include "zyn/renderers/pool/IProgressCallback.h"
#include "zyn/scene/IScene.h"

namespace ZYN {

class IRenderer : public virtual IParameterCollection {
public:
    // A new renderer has its own film, and no framebuffer.
    virtual void setFilm(const Ref<IFilm>& film) = 0;
    virtual Ref<IFilm> getFilm() const = 0;
    virtual void setFramebuffer(const Ref<IFramebuffer>& framebuffer) = 0;
    virtual Ref<IFramebuffer> getFramebuffer() const = 0;

    // The same as the next one, for clients that were built before it: the rectangle x, y, width,
    // height is the request's target, `region` its image region and `region2` its wanted region.
    virtual RenderResult render(const Ref<IScene>& scene, int32_t x, int32_t y, int32_t width,
                                int32_t height, int32_t frameX, int32_t frameY, int32_t frameWidth,
                                int32_t frameHeight,
                                const Ref<IProgressCallback>& progress = nullptr,
                                const IRect2D* region = nullptr,
                                const IRect2D* region2 = nullptr) = 0;

    // A process renders one image at a time: a render that starts during another one, even from its
    // progress callback, is refused.
    //
    //     renderer->render({.mpScene = scene.get()});
    virtual RenderResult render(const RenderRequest& request) = 0;
};

} // namespace ZYN
