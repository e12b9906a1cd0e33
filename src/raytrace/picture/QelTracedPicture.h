// Renders the scene into buffers of its own and copies the pixels to the host's.
#pragma once

#include <vector>

#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedViews.h"
#include "zyn/zyn.h"

class QelTileReport;

class QelTracedPicture {
public:
    // Throws qel_exception without memory.
    QelTracedPicture(const ZYN::Ref<ZYN::IContext>& context, QelTileReport* tileReport);

    // The tile of the request, or one pass of it. Passes of final quality add up in a plane that is
    // kept for the whole canvas, one for each view that the engine mixes.
    QelRaytraceResult Render(const QelRaytraceRequest& request, ZYN::IScene* scene);

private:
    // What kind of pixels a render makes.
    enum class Kind { Draft, Fine, Final, FaceIDs };
    static Kind KindOf(const QelRaytraceRequest& request);

    QelRaytraceResult RenderView(const QelRaytraceRequest& request, Kind kind, ZYN::IScene* scene);
    // For a screen whose pixels show three views, one in each colour.
    QelRaytraceResult RenderColors(const QelRaytraceRequest& request, Kind kind,
                                   ZYN::IScene* scene);

    // `share` tells which one of the picture's planes.
    ZYN::Ref<ZYN::IFramebuffer> PreparePlane(const QelRaytraceRequest& request, Kind kind,
                                             const QelRenderShare& share);
    void SetUpRenderer(const QelRaytraceRequest& request, Kind kind);
    // `part` tells the host how far the request is.
    QelRaytraceResult Trace(const QelRaytraceRequest& request, Kind kind, int color,
                            const QelRenderShare& part, ZYN::IScene* scene);

    int fPass = 0; // how many passes the picture has that the next one is added to
    const ZYN::Ref<ZYN::IContext> fContext;
    QelTracedCamera fCamera;
    const ZYN::Ref<ZYN::IRenderer> fRenderer;
    const ZYN::Ref<ZYN::IFilm> fPlainFilm;  // one sample for each pixel
    const ZYN::Ref<ZYN::IFilm> fAddingFilm; // blends the passes; multiplies colours by alpha
    // One for each view that the engine mixes, or for each colour.
    std::vector<ZYN::Ref<ZYN::IFramebuffer>> fPlanes;      // the tile of any render but a final one
    std::vector<ZYN::Ref<ZYN::IFramebuffer>> fFinalPlanes; // the canvas
    const ZYN::Ref<ZYN::IFramebuffer> fMixture;            // of the colours, for the tile
    QelTileReport* const fTileReport;
};
