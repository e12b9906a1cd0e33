#pragma once

#include "zyn/core/objects/Ref.h"
#include "zyn/film/IFilm.h"
#include "zyn/framebuffer/IFramebuffer.h"
#include "zyn/math/IRect2D.h"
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

    // Renders into the rectangle x, y, width, height of the framebuffer. It shows the part of a
    // frame of frameWidth x frameHeight pixels that starts at (frameX, frameY). A width of 0 means
    // the whole framebuffer.
    // Optional regions limit the image window and the rendered pixels to a part of the frame.
    // `progress` may be null.
    // A process renders one image at a time: a render that starts during another one, even from its
    // progress callback, is refused.
    virtual RenderResult render(const Ref<IScene>& scene, int32_t x, int32_t y, int32_t width,
                                int32_t height, int32_t frameX, int32_t frameY, int32_t frameWidth,
                                int32_t frameHeight,
                                const Ref<IProgressCallback>& progress = nullptr,
                                const IRect2D* region = nullptr,
                                const IRect2D* region2 = nullptr) = 0;
};

} // namespace ZYN
