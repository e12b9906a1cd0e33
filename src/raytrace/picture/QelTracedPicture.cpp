#include "raytrace/picture/QelTracedPicture.h"

#include <cstring>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/shapes/QelRectangle.h"
#include "platform/gl/QelHostCall.h"
#include "raytrace/look/QelTracedBackdrops.h"
#include "raytrace/look/QelTracedObjects.h"
#include "raytrace/picture/QelMixColors.h"
#include "raytrace/picture/QelTileReport.h"
#include "raytrace/picture/QelTracedPixels.h"
#include "records/QelDrawBuffer.h"
#include "records/QelRenderState.h"

namespace {

constexpr unsigned kMillisecondsBetweenReports = 50;
constexpr uint32_t kFineDraft = 4; // QelRenderSettings::qualityFactor
constexpr float kAdaptiveThreshold = 10;
constexpr float kFineThresholdFactor = 4;

// Takes the reports of a render to the host, who may answer that it is enough. A picture of several
// renders counts for it as one.
class HostProgress : public ZYN::IProgressCallback {
public:
    // `isRefined` tells that there are passes to show already.
    HostProgress(QelProgressFunction function, const QelRenderShare& first, bool isRefined)
        : fFunction(function), fIsRefined(isRefined), fRender(first) {}

    bool progress(int done, int total) override {
        const QelRenderShare share = fRender.At({done, total});
        fCancelled = fCancelled || (fFunction && !QelCallHost(fFunction, uint32_t(share.number),
                                                              uint32_t(share.count)));
        return !fCancelled;
    }
    // A render that begins after a cancel has until then for what it can of a first pass.
    unsigned pollIntervalMs() override {
        return fCancelled && fIsRefined ? 0 : kMillisecondsBetweenReports;
    }
    bool IsCancelled() const { return fCancelled; }
    void GoToNextRender() { ++fRender.number; }

private:
    const QelProgressFunction fFunction;
    const bool fIsRefined;
    QelRenderShare fRender;
    bool fCancelled = false;
};

ZYN::IRect2D RectOf(const QelRect& rect) {
    return ZYN::IRect2D::fromEdges(rect.left, rect.top, rect.right, rect.bottom);
}

ZYN::IRect2D CanvasOf(const QelRaytraceRequest& request) {
    return RectOf(request.target.allTileRect);
}

// In pixels of the canvas.
ZYN::IRect2D TileOf(const QelRaytraceRequest& request) {
    const ZYN::IRect2D canvas = CanvasOf(request);
    return RectOf(request.target.tileRect).movedBy(-canvas.mnX, -canvas.mnY);
}

bool IsFirstOfAllPasses(const QelRenderState& state) {
    return !state.progressivePass && !state.progressiveCounters[0] && !state.progressiveCounters[1];
}

// The tile as far as the canvas goes, in pixels of its plane.
ZYN::IRect2D PlaceOf(const QelRaytraceRequest& request, bool hasWholeCanvas) {
    const ZYN::IRect2D canvas = CanvasOf(request), tile = TileOf(request);
    const ZYN::IRect2D place = tile.intersect({0, 0, canvas.mnWidth, canvas.mnHeight});
    return hasWholeCanvas ? place : place.movedBy(-tile.mnX, -tile.mnY);
}

// The plane still holds an older picture. It would show where no view lies, as in the gap between
// two, and where a render is cancelled.
void Clear(const ZYN::IRect2D& place, ZYN::IFramebuffer* plane) {
    constexpr size_t kPixelBytes = 4 * sizeof(float);
    auto* pixels = static_cast<uint8_t*>(plane->getPixels());
    for (int32_t row = place.mnY; row < place.bottom(); ++row)
        memset(pixels + int64_t(row) * plane->getRowBytes() + place.mnX * kPixelBytes, 0,
               place.mnWidth * kPixelBytes);
}

void LogSizes(const QelRaytraceRequest& request) {
    const ZYN::IRect2D canvas = CanvasOf(request), tile = TileOf(request);
    const QelImageSize& image = request.target.sceneSize;
    QelLogPrint("\tZYN: \tTile Size (%d x %d)\n", tile.mnWidth, tile.mnHeight);
    QelLogPrint("\tZYN: \tFramereader size (%d x %d)\n", image.width, image.height);
    QelLogPrint("\tZYN: \tCanvas size (%d x %d)\n", canvas.mnWidth, canvas.mnHeight);
    QelLogPrint("\tZYN: \tTile coords In canvas c.s. (%d x %d) - (%d x %d)\n", tile.mnX, tile.mnY,
                tile.right(), tile.bottom());
    if (tile.right() > canvas.mnWidth)
        QelLogPrint(
            "\tZYN: ERROR: Right Tile boundary is greater than Right Frame boundary (%d > %d) "
            "(CANVAS c.s)\n",
            tile.right(), canvas.mnWidth);
    if (tile.bottom() > canvas.mnHeight)
        QelLogPrint(
            "\tZYN: ERROR: Bottom Tile boundary is greater than Bottom Frame boundary (%d > %d) "
            "(CANVAS c.s)\n",
            tile.bottom(), canvas.mnHeight);
    const bool isRows = !request.views.eyes.empty() && !QelAreTracedColorsApart(request);
    if (request.views.allAtOnce && !request.views.anaglyph && !isRows)
        QelLogPrint("\tZYN: Lenticular rendering - %d views.\n", QelCountTracedViews(request));
}

// Throws qel_exception without memory.
void SetSize(const ZYN::IRect2D& size, ZYN::IFramebuffer* plane) {
    if (plane->setSizeAndFormat(size.mnWidth, size.mnHeight, ZYN::LAYOUT_RGBA, ZYN::FLOAT)) return;
    QelLogPrint(
        "\tZYN: Framebuffer setSizeAndFormat returned false, usually means out of memory, "
        "bailing...\n");
    QelThrowMemoryError();
}

constexpr QelRaytraceResult kFailed = {QelRaytraceResult::Failed, QEL_ERROR_RENDER_ABORTED};

} // namespace

QelTracedPicture::QelTracedPicture(const ZYN::Ref<ZYN::IContext>& context,
                                   QelTileReport* tileReport)
    : fContext(context),
      fCamera(context),
      fRenderer(QelMade(context->createRenderer("DefaultRayTracer"))),
      fPlainFilm(QelMade(context->createFilm("FilmBoxFilter1x1"))),
      fAddingFilm(QelMade(context->createFilm("FilmBoxFilter1x1Inc"))),
      fMixture(QelMade(context->createFramebuffer())),
      fTileReport(tileReport) {}

QelTracedPicture::Kind QelTracedPicture::KindOf(const QelRaytraceRequest& request) {
    if (request.settings.face_style == k3DStyleFaceIDs) return Kind::FaceIDs;
    if (request.renderState.renderQuality == kRenderQualityFinal) return Kind::Final;
    return request.settings.qualityFactor == kFineDraft ? Kind::Fine : Kind::Draft;
}

void QelTracedPicture::SetUpRenderer(const QelRaytraceRequest& request, Kind kind) {
    const bool fine = request.settings.qualityFactor == kFineDraft;
    const float threshold = fine
                                ? request.renderState.adaptiveTilingThreshold * kFineThresholdFactor
                                : kAdaptiveThreshold;
    QelLogPrint("\tZYN: Setting Adaptive Tiling Threshold to %f...\n", threshold);
    fRenderer->setParameter("adaptive tiling threshold", threshold);

    const bool adds = kind == Kind::Final || kind == Kind::Fine;
    // The host may go on after a cancel that left a half of a cut scene, or a view, without its
    // first pass.
    const auto view = size_t(request.views.share.number);
    const bool hasPasses = kind == Kind::Final && view < fFinalPlanes.size() && fFinalPlanes[view];
    fPass = hasPasses ? request.renderState.progressivePass : 0;
    fAddingFilm->setBlending(fPass > 0);
    fAddingFilm->setBlendIteration(fPass);
    fRenderer->setFilm(adds ? fAddingFilm : fPlainFilm);
}

ZYN::Ref<ZYN::IFramebuffer> QelTracedPicture::PreparePlane(const QelRaytraceRequest& request,
                                                           Kind kind, const QelRenderShare& share) {
    const bool isFinal = kind == Kind::Final;
    auto& planes = isFinal ? fFinalPlanes : fPlanes;
    planes.resize(size_t(share.count)); // fewer than the last picture had: gives memory back
    ZYN::Ref<ZYN::IFramebuffer>& plane = planes[size_t(share.number)];
    if (!plane) plane = QelMade(fContext->createFramebuffer());
    const ZYN::IRect2D size = isFinal ? CanvasOf(request) : TileOf(request);
    if (isFinal && fPass > 0 &&
        (plane->getWidth() != size.mnWidth || plane->getHeight() != size.mnHeight)) {
        QelLogPrint("\tZYN: WARNING: Pass %d belongs to a picture of another size!\n",
                    request.renderState.progressivePass);
        throw qel_exception(QEL_ERROR_RENDER_ABORTED);
    }
    SetSize(size, plane.get());
    if (IsFirstOfAllPasses(request.renderState)) plane->resetTileStats();
    return plane;
}

QelRaytraceResult QelTracedPicture::Trace(const QelRaytraceRequest& request, Kind kind, int color,
                                          const QelRenderShare& part, ZYN::IScene* scene) {
    const bool isFinal = kind == Kind::Final;
    const ZYN::IRect2D canvas = CanvasOf(request), frame = PlaceOf(request, true);
    const ZYN::IRect2D place = PlaceOf(request, isFinal), tile = TileOf(request);
    // In a draft the plane is as large as the tile, also beside the canvas.
    if (!isFinal) Clear({0, 0, tile.mnWidth, tile.mnHeight}, fRenderer->getFramebuffer().get());
    if (place.isEmpty()) return {};

    if (isFinal && fPass == 0) Clear(place, fRenderer->getFramebuffer().get());

    const std::vector<QelTracedView> views = QelPlanTracedViews(request, color);
    const QelRenderShare first =
        request.part.At(request.views.share).At(request.half).At(part).At({0, int(views.size())});
    const ZYN::Ref<HostProgress> progress(
        new HostProgress(isFinal ? request.progress : nullptr, first, fPass > 0));
    for (const QelTracedView& view : views) {
        fCamera.Aim(view, request, scene);
        QelPlaceTracedBackdrop(request, view.mirrored, scene->getBackground0().get());
        const ZYN::RenderResult end = fRenderer->render(
            {.mpScene = scene,
             .mTarget = place,
             .mnFrameX = frame.mnX,
             .mnFrameY = frame.mnY,
             .mnFrameWidth = canvas.mnWidth,
             .mnFrameHeight = canvas.mnHeight,
             .mpProgress = progress.get(),
             .mImageRegion = view.place,
             .mWantedRegion = view.place ? std::optional(view.wanted) : std::nullopt});
        if (end == ZYN::RenderResult::NoMemory) QelThrowMemoryError();
        // The other views end at once then, with at least something to add later passes to.
        const bool done = end == ZYN::RenderResult::Done || end == ZYN::RenderResult::Cancelled;
        QEL_ASSERT(done, "ZYN: ERROR: Render failed.  Scene->render returned false.");
        if (!done) return kFailed;
        progress->GoToNextRender();
    }
    if (progress->IsCancelled()) return {QelRaytraceResult::Cancelled, QEL_ERROR_NONE};
    return {};
}

QelRaytraceResult QelTracedPicture::RenderView(const QelRaytraceRequest& request, Kind kind,
                                               ZYN::IScene* scene) {
    const bool isFinal = kind == Kind::Final;
    const QelRenderShare& share = request.views.share;
    const ZYN::Ref<ZYN::IFramebuffer> plane = PreparePlane(request, kind, share);
    fRenderer->setFramebuffer(plane);
    const QelRaytraceResult result = Trace(request, kind, 0, {}, scene);
    if (result.status == QelRaytraceResult::Failed) return result;

    const ZYN::IRect2D tile = TileOf(request);
    const QelTracedColors colors = kind == Kind::FaceIDs ? QelTracedColors::FaceIDs
                                   : kind == Kind::Draft ? QelTracedColors::Straight
                                                         : QelTracedColors::Premultiplied;
    QelCopyTracedPixels(*plane, isFinal ? tile.mnX : 0, isFinal ? tile.mnY : 0, colors,
                        request.target);
    if (isFinal && result.status == QelRaytraceResult::Done && share.number == share.count - 1)
        fTileReport->Write(fFinalPlanes, request);
    return result;
}

QelRaytraceResult QelTracedPicture::RenderColors(const QelRaytraceRequest& request, Kind kind,
                                                 ZYN::IScene* scene) {
    const bool isFinal = kind == Kind::Final;
    QelColorPlanes planes;
    for (int color = 0; color < int(planes.size()); ++color)
        planes[size_t(color)] = PreparePlane(request, kind, {color, int(planes.size())});

    // So that the first picture comes as soon as that of one view, its green serves all colours.
    const bool guesses = isFinal && fPass == 0;
    constexpr int kOrder[] = {kQelGreenPlane, 0, 2};
    QelRenderShare part = {0, guesses ? 1 : int(planes.size())};
    QelRaytraceResult result;
    for (; part.number < part.count && result.status == QelRaytraceResult::Done; ++part.number) {
        const int color = kOrder[part.number];
        fRenderer->setFramebuffer(planes[size_t(color)]);
        result = Trace(request, kind, color, part, scene);
    }
    if (result.status == QelRaytraceResult::Failed) return result;

    if (guesses) QelGuessRedAndBlue(planes, PlaceOf(request, isFinal));
    if (kind == Kind::Draft)
        for (const auto& plane : planes)
            plane->premultiplyAlpha();
    const ZYN::IRect2D tile = TileOf(request);
    SetSize(tile, fMixture.get());
    QelMixColors(planes, isFinal ? tile : tile.movedBy(-tile.mnX, -tile.mnY), fMixture.get());
    QelCopyTracedPixels(*fMixture, 0, 0, QelTracedColors::Premultiplied, request.target);
    if (isFinal && result.status == QelRaytraceResult::Done)
        fTileReport->Write(std::span(planes).subspan(guesses, guesses ? 1 : planes.size()),
                           request);
    return result;
}

QelRaytraceResult QelTracedPicture::Render(const QelRaytraceRequest& request, ZYN::IScene* scene) {
    const Kind kind = KindOf(request);
    const bool valid = IsWithinReach(request.target.allTileRect) &&
                       IsWithinReach(request.target.tileRect) && !CanvasOf(request).isEmpty() &&
                       !TileOf(request).isEmpty();
    QEL_ASSERT(valid, "The draw buffer's canvas has no usable size");
    if (!valid) return kFailed;
    LogSizes(request);
    if (!QelSettleTracedFormat(&request.target, kind == Kind::FaceIDs, kind == Kind::Final))
        return kFailed;
    SetUpRenderer(request, kind);
    return QelAreTracedColorsApart(request) ? RenderColors(request, kind, scene)
                                            : RenderView(request, kind, scene);
}
