/*
 * Fills a thread's context for one frame from the scene, then works out which tiles of the frame
 * the request covers. It runs for one context after another before any tile is rendered, and after
 * the scene's camera has been prepared. The tree is fetched before volumes and ground, because
 * these are handed over only if there is one.
 */
#include "zyn/renderers/PrepareContext.h"

#include <algorithm>

#include "zyn/core/Trace.h"
#include "zyn/framebuffer/Framebuffer.h"
#include "zyn/scene/Scene.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {

// Rounds up, so that a partly covered tile at the edge counts; 0 pixels give 0 tiles.
static int32_t countTiles(int32_t pixels) {
    return pixels / Framebuffer::kTileSize + (pixels % Framebuffer::kTileSize > 0);
}

bool prepareContext(Scene& scene, const RenderRequest& request, Framebuffer* framebuffer,
                    const RenderSettings& settings, RenderContext* context) {
    context->mSettings = settings;
    // A render that was stopped leaves the flag set.
    context->mbAbort = false;
    std::ranges::fill(context->mStats, 0);

    context->mpCamera = scene.getActiveCamera();
    for (int i = 0; i < 3; ++i)
        context->mpBackground[i] = scene.getBackground(i);
    context->mpRayQuery = scene.hasRoot() ? scene.prepareRayQuery() : nullptr;
    // A scene without a root passes with a null tree; only geometry without a tree fails.
    if (!ZYN_QEL_ASSERT(context->mpRayQuery || !scene.hasRoot(),
                        "The scene has geometry but no tree"))
        return false;
    context->mVolumes =
        context->mpRayQuery ? scene.getVolumes() : std::span<const TransformedGeometry* const>();
    context->mpPrimitives = scene.getPrimitiveCollection();
    context->mpGround =
        context->mpRayQuery && !scene.getGround().isEmpty() ? &scene.getGround() : nullptr;
    context->mpClipper = scene.getActiveClipper();
    context->mbClipsOnlyView = scene.clipsOnlyView();
    context->mbBackfaceCulling = scene.isCulling();
    context->mbHasOneSidedFaces = scene.hasOneSidedFaces();
    context->mfEpsilon = scene.getRayEpsilon();
    context->mdEpsilon2 = scene.getSecondEpsilon();

    context->mpFramebuffer = framebuffer;
    // The same pixels have two positions: this one in the framebuffer, and the one in mRegion in
    // the frame.
    context->mnImageX = request.mTarget.mnX;
    context->mnImageY = request.mTarget.mnY;
    context->mRegion = {request.mnFrameX, request.mnFrameY, request.mTarget.mnWidth,
                        request.mTarget.mnHeight};
    context->mnRegionTilesX = countTiles(context->mRegion.mnWidth);
    context->mnRegionTilesY = countTiles(context->mRegion.mnHeight);

    const int32_t columns = countTiles(request.mnFrameWidth);
    const int32_t rows = countTiles(request.mnFrameHeight);
    TracePrint(
        "\tZYNLOG: Total tiles in frame: %d x %d, initializing framebuffer tiles' stats...\n",
        columns, rows);
    TracePrint("\tZYNLOG: RenderContext::mpClipper is %s.\n",
               context->mpClipper ? "enabled" : "disabled");
    // The grid spans the whole frame. The last two values are the tile that holds the region's
    // first pixel, as the division rounds down.
    return framebuffer->setTileGrid(columns, rows, context->mRegion.mnX / Framebuffer::kTileSize,
                                    context->mRegion.mnY / Framebuffer::kTileSize);
}

} // namespace ZYN
