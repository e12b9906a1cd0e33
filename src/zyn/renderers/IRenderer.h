#pragma once

#include "zyn/core/Ref.h"
#include "zyn/film/IFilm.h"
#include "zyn/film/IRect2D.h"
#include "zyn/framebuffer/IFramebuffer.h"
#include "zyn/renderers/IProgressCallback.h"
#include "zyn/renderers/RenderResult.h"
#include "zyn/scene/IScene.h"

namespace ZYN {

class IRenderer : public virtual IParameterCollection {
public:
    // A new renderer has a film of its own, and no framebuffer.
    virtual void setFilm(const Ref<IFilm>& film) = 0;
    virtual Ref<IFilm> getFilm() const = 0;
    virtual void setFramebuffer(const Ref<IFramebuffer>& framebuffer) = 0;
    virtual Ref<IFramebuffer> getFramebuffer() const = 0;

    // Renders into the rectangle x, y, width, height of the framebuffer. It shows the part of a
    // frame of frameWidth x frameHeight pixels that begins at (frameX, frameY). A width of 0 stands
    // for the whole framebuffer.
    // The regions, if any, limit the image window and the pixels that are rendered to a part of the
    // frame. `progress` may be null.
    // The process renders one image at a time: a render that begins while another one runs, also
    // from its progress callback, is refused.
    virtual RenderResult render(const Ref<IScene>& scene, int32_t x, int32_t y, int32_t width,
                                int32_t height, int32_t frameX, int32_t frameY, int32_t frameWidth,
                                int32_t frameHeight,
                                const Ref<IProgressCallback>& progress = nullptr,
                                const IRect2D* region = nullptr,
                                const IRect2D* region2 = nullptr) = 0;
};

} // namespace ZYN
