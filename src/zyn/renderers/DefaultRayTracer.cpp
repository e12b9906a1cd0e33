/*
 * Renders a checked request tile by tile on the process's threads. The constructor makes one
 * context for each processor; each render prepares as many as it uses threads, then the film, and
 * runs a loop in which a worker uses the context and film filter of its own thread index. The
 * contexts must come before the loop, since the first one gives the number of tiles. Stopping goes
 * through them too: onAbort raises a flag in each, and renderTiles reads the first one's to report
 * a cancelled render.
 */
#include "zyn/renderers/DefaultRayTracer.h"

#include <algorithm>
#include <atomic>
#include <new>

#include "zyn/cameras/Camera.h"
#include "zyn/cameras/IOrthographicCamera.h"
#include "zyn/cameras/IPerspectiveCamera.h"
#include "zyn/core/Trace.h"
#include "zyn/log/ILog.h"
#include "zyn/renderers/PrepareContext.h"
#include "zyn/renderers/pool/BuildThreads.h"
#include "zyn/renderers/pool/LoopGroup.h"
#include "zyn/renderers/tiles/RenderTile.h"
#include "zyn/scene/Scene.h"

namespace ZYN {
namespace {

constexpr int kBelowNormal = -1; // the host stays responsive

class TileLoop final : public LoopThreadFunction {
public:
    TileLoop(const Camera& camera, Film* film, RenderContext* contexts)
        : mCamera(camera), mpFilm(film), mpContexts(contexts) {}

    // Workers call this at the same time with different thread numbers, so each has its own
    // context and filter. The flag is set before the exception goes on, because the loop's result
    // tells that a tile failed, but not why.
    void runIndex(int thread, int tile) override {
        try {
            renderTile(mpContexts[thread], tile, *mpFilm->filterForThread(thread), mCamera);
        } catch (const std::bad_alloc&) {
            mbOutOfMemory = true;
            throw;
        }
    }

    bool isOutOfMemory() const { return mbOutOfMemory; }

private:
    const Camera& mCamera;
    Film* const mpFilm;
    RenderContext* const mpContexts;
    std::atomic<bool> mbOutOfMemory = false;
};

} // namespace

DefaultRayTracer::DefaultRayTracer() {
    try {
        // Throws if the threads can't be had, which fails the constructor. Once they have started,
        // further renderers pass through at once.
        StartBuildThreads();
        mnContexts = mnMaxThreads =
            LoopGroup::instanceWithPriority(kBelowNormal).getProcessorCount();
        TracePrint("\tZYNLOG: Allocating Render Contexts for %d threads...\n", mnContexts);
        mpContexts.reset(new RenderContext[mnContexts]);
    } catch (...) {
        throw std::bad_alloc();
    }
    if (!mpContexts) {
        TracePrint(
            "\tZYNLOG: ERROR (will throw): Failed to allocate Render Contexts for %d threads...\n",
            mnContexts);
        throw std::bad_alloc();
    }
    const ProgressiveIntegrator2D* integrators[kIntegrators];
    for (int i = 0; i < kIntegrators; ++i)
        integrators[i] = &mIntegrators[i];
    // The contexts copy the five pointers, so the local array may go; the integrators themselves
    // are members.
    for (int i = 0; i < mnContexts; ++i)
        mpContexts[i].setIntegrators(integrators);
    TracePrint("\tZYNLOG: Setup Render Contexts for %d threads complete.\n", mnContexts);

    addIntParameter("max number of threads", &mnMaxThreads);
    addBoolParameter("force tree rebuild", &mbForceTreeRebuild);
    addBoolParameter("show adaptive tiling", &mbShowAdaptiveTiling);
    addFloatParameter("adaptive tiling threshold", &mfAdaptiveThreshold);
    addBoolParameter("use stack for recursion", &mbUseStack);
    parameterChanged(0);
}

// A threshold of 1 allows 8192 passes, 2 allows 2048, and 0.25 or less 131072, as the lower bound
// keeps the divisor away from 0. Above 1 the error threshold stays at 1 and only the budget
// shrinks, to a single pass above 64.
void DefaultRayTracer::parameterChanged(int) {
    constexpr double kPassesAtOne = 8192;
    const double threshold = std::max(0.25f, mfAdaptiveThreshold);
    mfErrorThreshold = std::min(mfAdaptiveThreshold, 1.0f);
    mnPassBudget = std::max(static_cast<int32_t>(kPassesAtOne / (threshold * threshold)), 1);
}

RenderResult DefaultRayTracer::renderScene(Scene& scene, const RenderRequest& request) {
    if (!scene.prepareCamera(request.mnFrameWidth, request.mnFrameHeight))
        return RenderResult::Refused;
    scene.prepareBackgrounds();
    const Ref<Camera> camera = scene.getActiveCamera(); // a callback may set another
    // At least one, whatever the parameter says, because renderTiles reads the first context.
    const int threads = std::clamp(mnMaxThreads, 1, mnContexts);
    if (!prepareContexts(scene, request, threads)) return RenderResult::NoMemory;
    TracePrint("\tZYNLOG: Preparing Loop Group of %d threads...\n", threads);
    prepareFilm(request, threads, *camera);

    if (Ref<IPerspectiveCamera>(camera))
        TracePrint("\tZYNLOG: Rendering with Perspective Camera...\n");
    else if (Ref<IOrthographicCamera>(camera))
        TracePrint("\tZYNLOG: Rendering with Orthographic Camera...\n");
    return renderTiles(request, threads, *camera);
}

// Each context gets the same request and settings, so the first can speak for all. One that fails
// ends the render before any tile is started.
bool DefaultRayTracer::prepareContexts(Scene& scene, const RenderRequest& request, int threads) {
    // The threshold is a visible change on the screen; errors are relative to a pixel's value.
    constexpr float kErrorScale = 25.6f;
    // The default threshold of 1 becomes an error of 1 / 25.6, about 0.039.
    const RenderSettings settings = {mbUseStack, mbShowAdaptiveTiling,
                                     mfErrorThreshold / kErrorScale, mnPassBudget};
    for (int i = 0; i < threads; ++i) {
        TracePrint("\tZYNLOG: Preparing Thread %d...\n", i);
        if (prepareContext(scene, request, mpFramebuffer.get(), settings, &mpContexts[i])) continue;
        TracePrint("\tZYNLOG: ERROR: Thread #%d Failed To Prepare Render, ABORTING!\n", i);
        return false;
    }
    return true;
}

void DefaultRayTracer::prepareFilm(const RenderRequest& request, int threads,
                                   const Camera& camera) {
    TracePrint("\tZYNLOG: Initializing Film class for rendering...\n");
    const int views = camera.interleavedViewCount();
    mpFilm->prepare(threads, request.mnFrameWidth, request.mnFrameHeight, views,
                    camera.isSideBySide());
    if (const auto& region = request.mImageRegion)
        mpFilm->setRegion(region->mnX, region->mnY, region->right(), region->bottom());
    if (const auto& region = request.mWantedRegion)
        mpFilm->setRegion2(region->mnX, region->mnY, region->right(), region->bottom());
    TracePrint("\tZYNLOG: Lenticular views - %d\n", views);
}

RenderResult DefaultRayTracer::renderTiles(const RenderRequest& request, int threads,
                                           const Camera& camera) {
    const RenderContext& first = mpContexts[0];
    const int tiles = first.mnRegionTilesX * first.mnRegionTilesY;
    mpFramebuffer->noteProgress();
    GlobalLog(); // the threads find it ready
    TracePrint("\tZYNLOG: Launching RENDER Threads (Backface culling - %d, Clipping - %d) ... \n",
               first.mbBackfaceCulling, first.mpClipper != nullptr);
    TracePrint("\tZYNLOG: Tiles to process %d\n", tiles);

    TileLoop loop(camera, mpFilm.get(), mpContexts.get());
    LoopGroup& group = LoopGroup::instance();
    group.setThreadCount(threads);
    const bool done = group.run(&loop, 0, tiles, request.mpProgress, this);

    TracePrint("\tZYNLOG: Threads are done\n");
    // Also after a failure or a stop, since some tiles may have been written by then.
    markChanged();
    // An exception outranks a stop: the abort flag counts only if no worker threw.
    if (!done) {
        TracePrint("\tZYNLOG: ERROR: A render thread failed with an exception\n");
        return loop.isOutOfMemory() ? RenderResult::NoMemory : RenderResult::Failed;
    }
    return first.mbAbort ? RenderResult::Cancelled : RenderResult::Done;
}

// Reaches the contexts that this render doesn't use as well, which does no harm, as preparing a
// context clears its flag. Relaxed order is enough, because the flag announces no other data.
void DefaultRayTracer::onAbort() {
    for (int i = 0; i < mnContexts; ++i)
        mpContexts[i].mbAbort.store(true, std::memory_order_relaxed);
}

} // namespace ZYN
