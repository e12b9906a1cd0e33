/*
 * Checks a render request, passes it to the derived class's renderScene, and turns exceptions from
 * there into results. Both forms of render end in the one that takes a RenderRequest: it takes the
 * process-wide turn, looks for scene, film and pixels, fills in the default target, and tests the
 * target against the framebuffer. Film and framebuffer stay set from one render to the next.
 */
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

// Subtracts instead of adding position and size, which could overflow. In a framebuffer 100 pixels
// wide, a target at 60 may be 40 wide, but not 41.
static bool IsInside(const Framebuffer& framebuffer, const IRect2D& rect) {
    return !rect.isEmpty() && rect.mnX >= 0 && rect.mnY >= 0 &&
           rect.mnWidth <= framebuffer.getWidth() - rect.mnX &&
           rect.mnHeight <= framebuffer.getHeight() - rect.mnY;
}

namespace {

// One render at a time, since all renderers share the process's threads.
class RenderTurn {
public:
    // exchange returns the old value, so of several threads that try at once just one sees false.
    // The others are refused without waiting; a render from a progress callback would otherwise
    // wait for itself.
    RenderTurn() : mbGranted(!gTaken.exchange(true)) {}
    ~RenderTurn() {
        // A refused turn must leave the flag alone, since it belongs to the render that is still
        // running.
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
    // The request holds plain pointers; the caller's references keep scene and callback alive
    // until render returns.
    RenderRequest request = {.mpScene = scene.get(),
                             .mTarget = {x, y, width, height},
                             .mnFrameX = frameX,
                             .mnFrameY = frameY,
                             .mnFrameWidth = frameWidth,
                             .mnFrameHeight = frameHeight,
                             .mpProgress = progress.get()};
    if (region) request.mImageRegion = *region;
    if (region2) request.mWantedRegion = *region2;
    return render(request);
}

RenderResult Renderer::render(const RenderRequest& request) {
    // Declared first and so destroyed last: the turn ends after the reference to the scene is
    // gone, whichever way the function is left.
    const RenderTurn turn;
    if (!turn.isGranted()) return RenderResult::Refused;
    const Ref<Scene> scene{Ref<IScene>(request.mpScene)};
    if (!scene || !mpFilm || !mpFramebuffer || !mpFramebuffer->getPixels())
        return RenderResult::Refused;
    RenderRequest checked = request;
    if (request.mTarget.mnWidth == 0) {
        checked.mTarget = {0, 0, mpFramebuffer->getWidth(), mpFramebuffer->getHeight()};
        checked.mnFrameWidth = mpFramebuffer->getWidth();
        checked.mnFrameHeight = mpFramebuffer->getHeight();
    }
    if (!IsInside(*mpFramebuffer, checked.mTarget) || checked.mnFrameWidth < 1 ||
        checked.mnFrameHeight < 1)
        return RenderResult::Refused;

    // Any exception from a scene, a film or the client's callbacks is a failed render.
    try {
        return renderScene(*scene, checked);
    } catch (const std::bad_alloc&) {
        TracePrint("\tZYNLOG: ERROR: The render ran out of memory\n");
        return RenderResult::NoMemory;
    } catch (...) {
        TracePrint("\tZYNLOG: ERROR: The render failed with an exception\n");
        return RenderResult::Failed;
    }
}

} // namespace ZYN
