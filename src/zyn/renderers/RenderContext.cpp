/*
 * Holds what a thread needs to render a frame, and fills it from the request's scene. The polygon
 * clipper is made once with the context, while prepare runs for each frame: it resets the abort
 * flag and the statistics, takes over camera, tree and clipper, and places the region in the
 * frame's tile grid. After a false result the context isn't ready to render.
 */
#include "zyn/renderers/RenderContext.h"

#include <algorithm>

#include "zyn/core/Trace.h"
#include "zyn/framebuffer/Framebuffer.h"
#include "zyn/renderers/PolygonClipper.h"
#include "zyn/scene/Scene.h"

namespace ZYN {
namespace {

// A triangle has no more vertices after seven planes cut it.
constexpr int kMaxPolygonVertices = 10;

int32_t countTiles(int32_t pixels) {
    return pixels / Framebuffer::kTileSize + (pixels % Framebuffer::kTileSize > 0);
}

} // namespace

RenderContext::RenderContext()
    : mpPolygonClipper(std::make_unique<PolygonClipper>(kMaxPolygonVertices)) {}

// Defaulted here, where PolygonClipper is a complete type, which std::unique_ptr needs to delete
// it.
RenderContext::~RenderContext() = default;

// Copies only the pointers, so the integrators must live as long as the context uses them.
void RenderContext::setIntegrators(const ProgressiveIntegrator2D* const integrators[5]) {
    std::copy_n(integrators, 5, mpIntegrator);
}

bool RenderContext::prepare(const RenderRequest& request, Framebuffer* framebuffer,
                            const RenderSettings& settings) {
    mSettings = settings;
    mbAbort = false;
    std::ranges::fill(mStats, 0);

    Scene& scene = *request.mpScene;
    mpCamera = scene.getActiveCamera();
    for (int i = 0; i < 3; ++i)
        mpBackground[i] = scene.getBackground(i);
    mpRayQuery = scene.hasRoot() ? scene.prepareRayQuery() : nullptr;
    // A scene without geometry isn't an error: the tree is null then, and the rest is prepared as
    // usual.
    if (scene.hasRoot() && !mpRayQuery) {
        ZYN_QEL_ASSERT(false, "Geometry is present, but Acceleration Structure Is Missing!");
        return false;
    }
    mpPrimitives = scene.getPrimitiveCollection();
    mpClipper = scene.getActiveClipper();
    mbBackfaceCulling = scene.isCulling();
    mfEpsilon = scene.getRayEpsilon();
    mdEpsilon2 = scene.getSecondEpsilon();

    mpFramebuffer = framebuffer;
    mnImageX = request.mTarget.mnX;
    mnImageY = request.mTarget.mnY;
    // Starts at a position in the frame but has the target's size, as one frame pixel fills one
    // framebuffer pixel.
    mRegion = {request.mnFrameX, request.mnFrameY, request.mTarget.mnWidth,
               request.mTarget.mnHeight};
    mnRegionTilesX = countTiles(mRegion.mnWidth);
    mnRegionTilesY = countTiles(mRegion.mnHeight);

    const int32_t columns = countTiles(request.mnFrameWidth);
    const int32_t rows = countTiles(request.mnFrameHeight);
    TracePrint(
        "\tZYNLOG: Total tiles in frame: %d x %d, initializing framebuffer tiles' stats...\n",
        columns, rows);
    TracePrint("\tZYNLOG: RenderContext::mpClipper is %s.\n", mpClipper ? "enabled" : "disabled");
    return framebuffer->setTileGrid(columns, rows, mRegion.mnX / Framebuffer::kTileSize,
                                    mRegion.mnY / Framebuffer::kTileSize);
}

} // namespace ZYN
