#include "zyn/renderers/Renderer.h"

#include <atomic>
#include <new>

#include "zyn/core/Trace.h"
#include "zyn/film/FilmBoxFilter1x1.h"
#include "zyn/scene/Scene.h"

namespace ZYN {

Renderer::Renderer() : TimeStampedObject(NEVER_CHANGED), mpFilm(new FilmBoxFilter1x1) {}

void Renderer::setFilm(const Ref<IFilm>& film) { mpFilm = Ref<Film>(film); }

Ref<IFilm> Renderer::getFilm() const { return mpFilm; }

void Renderer::setFramebuffer(const Ref<IFramebuffer>& framebuffer) {
    mpFramebuffer = Ref<Framebuffer>(framebuffer);
}

Ref<IFramebuffer> Renderer::getFramebuffer() const { return mpFramebuffer; }

static bool IsInside(const Framebuffer& framebuffer, const IRect2D& rect) {
    return !rect.isEmpty() && rect.mnX >= 0 && rect.mnY >= 0 &&
           rect.mnWidth <= framebuffer.getWidth() - rect.mnX &&
           rect.mnHeight <= framebuffer.getHeight() - rect.mnY;
}

namespace {

// One render at a time, since all renderers share the process's threads.
class RenderTurn {
public:
    RenderTurn() : mbGranted(!gTaken.exchange(true)) {}
    ~RenderTurn() {
        if (mbGranted) gTaken = false;
    }
    RenderTurn(const RenderTurn&) = delete;
    RenderTurn& operator=(const RenderTurn&) = delete;

    bool isGranted() const { return mbGranted; }

private:
    static inline std::atomic<bool> gTaken = false;
    const bool mbGranted;
};

} // namespace

RenderResult Renderer::render(const Ref<IScene>& scene, int32_t x, int32_t y, int32_t width,
                              int32_t height, int32_t frameX, int32_t frameY, int32_t frameWidth,
                              int32_t frameHeight, const Ref<IProgressCallback>& progress,
                              const IRect2D* region, const IRect2D* region2) {
    const RenderTurn turn;
    if (!turn.isGranted()) return RenderResult::Refused;
    const Ref<Scene> rendered(scene);
    if (!rendered || !mpFilm || !mpFramebuffer || !mpFramebuffer->getPixels())
        return RenderResult::Refused;
    if (width == 0) {
        x = y = 0;
        width = frameWidth = mpFramebuffer->getWidth();
        height = frameHeight = mpFramebuffer->getHeight();
    }
    const IRect2D target{x, y, width, height};
    if (!IsInside(*mpFramebuffer, target) || frameWidth < 1 || frameHeight < 1)
        return RenderResult::Refused;

    // Any exception from a scene, a film or the client's callbacks is a failed render.
    try {
        return renderScene({rendered.get(), target, frameX, frameY, frameWidth, frameHeight,
                            progress.get(), region, region2});
    } catch (const std::bad_alloc&) {
        TracePrint("\tZYNLOG: ERROR: The render ran out of memory\n");
        return RenderResult::NoMemory;
    } catch (...) {
        TracePrint("\tZYNLOG: ERROR: The render failed with an exception\n");
        return RenderResult::Failed;
    }
}

} // namespace ZYN
