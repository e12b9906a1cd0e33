#pragma once

#include <memory>

#include "zyn/renderers/Renderer.h"
#include "zyn/renderers/pool/OnAbortFunction.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {

// The renderer that clients create: it divides the image into tiles, which the process's threads
// render one after another.
class DefaultRayTracer final : public Renderer, private OnAbortFunction {
    ZYN_ASSET_TYPE(DefaultRayTracer, Renderer)

public:
    DefaultRayTracer(); // throws std::bad_alloc without memory or threads

    void parameterChanged(int index) override;

private:
    static constexpr int kIntegrators = 5;

    RenderResult renderScene(Scene& scene, const RenderRequest& request) override;
    bool prepareContexts(Scene& scene, const RenderRequest& request, int threads);
    void prepareFilm(const RenderRequest& request, int threads, const Camera& camera);
    RenderResult renderTiles(const RenderRequest& request, int threads, const Camera& camera);
    void onAbort() override;

    int mnContexts = 0; // one for each thread
    std::unique_ptr<RenderContext[]> mpContexts;
    ProgressiveIntegrator2D mIntegrators[kIntegrators]; // all threads share them

    int mnMaxThreads = 0;
    bool mbForceTreeRebuild = false; // has no effect: the scene knows what changed
    bool mbShowAdaptiveTiling = false;
    bool mbUseStack = false;
    float mfAdaptiveThreshold = 1; // above 1 it also limits the passes

    // Derived from the threshold.
    float mfErrorThreshold = 1;
    int32_t mnPassBudget = 0;
};

} // namespace ZYN
