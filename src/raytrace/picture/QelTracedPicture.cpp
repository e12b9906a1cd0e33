#include "raytrace/picture/QelTracedPicture.h"

#include <algorithm>
#include <cstring>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "raytrace/look/QelTracedBackdrops.h"
#include "raytrace/look/QelTracedObjects.h"
#include "raytrace/picture/QelTileReport.h"
#include "raytrace/picture/QelTracedPixels.h"
#include "records/QelDrawBuffer.h"
#include "records/QelRenderState.h"

namespace {

constexpr unsigned kMillisecondsBetweenReports = 50;
constexpr uint32_t kFineDraft = 4; // QelRenderSettings::qualityFactor
constexpr float kAdaptiveThreshold = 10;
constexpr float kFineThresholdFactor = 4;

// Takes the reports of a render to the host, who may answer that it is enough.
class HostProgress : public ZYN::IProgressCallback {
public:
    explicit HostProgress(QelProgressFunction function) : fFunction(function) {}

    bool progress(int done, int total) override {
        fCancelled = fCancelled || (fFunction && !fFunction(uint32_t(done), uint32_t(total)));
        return !fCancelled;
    }
    unsigned pollIntervalMs() override { return kMillisecondsBetweenReports; }
    bool IsCancelled() const { return fCancelled; }

private:
    const QelProgressFunction fFunction;
    bool fCancelled = false;
};

ZYN::IRect2D RectOf(const QelRect& rect) {
    return ZYN::IRect2D::fromEdges(rect.left, rect.top, rect.right, rect.bottom);
}

// Whether sizes and distances of such rectangles fit in their numbers.
bool IsWithinReach(const QelRect& rect) {
    constexpr int32_t kReach = 1 << 29;
    return std::min({rect.left, rect.top, rect.right, rect.bottom}) >= -kReach &&
           std::max({rect.left, rect.top, rect.right, rect.bottom}) <= kReach;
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
    if (request.views.allAtOnce && !request.views.anaglyph)
        QelLogPrint("\tZYN: Lenticular rendering - %d views.\n", QelCountTracedViews(request));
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
      fPlane(QelMade(context->createFramebuffer())),
      fTileReport(tileReport) {}

QelTracedPicture::Kind QelTracedPicture::KindOf(const QelRaytraceRequest& request) {
    if (request.settings.face_style == k3DStyleFaceIDs) return Kind::FaceIDs;
    if (request.renderState.renderQuality == kRenderQualityFinal) return Kind::Final;
    return request.settings.qualityFactor == kFineDraft ? Kind::Fine : Kind::Draft;
}

void QelTracedPicture::SetUpRenderer(const QelRaytraceRequest& request, Kind kind) {
    const QelRenderState& state = request.renderState;
    const bool fine = request.settings.qualityFactor == kFineDraft;
    const float threshold =
        fine ? state.adaptiveTilingThreshold * kFineThresholdFactor : kAdaptiveThreshold;
    QelLogPrint("\tZYN: Setting Adaptive Tiling Threshold to %f...\n", threshold);
    fRenderer->setParameter("adaptive tiling threshold", threshold);

    const bool adds = kind == Kind::Final || kind == Kind::Fine;
    const int pass = kind == Kind::Final ? state.progressivePass : 0;
    fAddingFilm->setBlending(pass > 0);
    fAddingFilm->setBlendIteration(pass);
    const ZYN::Ref<ZYN::IFilm>& film = adds ? fAddingFilm : fPlainFilm;
    film->setPixelPattern(request.views.share.pixels);
    fRenderer->setFilm(film);
}

// A picture of fewer views than the last one gives the others' memory back.
const ZYN::Ref<ZYN::IFramebuffer>& QelTracedPicture::FinalPlaneOf(const QelViewShare& view) {
    fFinalPlanes.resize(size_t(view.count));
    for (ZYN::Ref<ZYN::IFramebuffer>& plane : fFinalPlanes)
        if (!plane) plane = QelMade(fContext->createFramebuffer());
    return fFinalPlanes[size_t(view.number)];
}

ZYN::Ref<ZYN::IFramebuffer> QelTracedPicture::PreparePlane(const QelRaytraceRequest& request,
                                                           Kind kind) {
    const bool isFinal = kind == Kind::Final;
    const ZYN::IRect2D size = isFinal ? CanvasOf(request) : TileOf(request);
    const auto& plane = isFinal ? FinalPlaneOf(request.views.share) : fPlane;
    if (!plane->setSizeAndFormat(size.mnWidth, size.mnHeight, ZYN::LAYOUT_RGBA, ZYN::FLOAT)) {
        QelLogPrint(
            "\tZYN: Framebuffer setSizeAndFormat returned false, usually means out of memory, "
            "bailing...\n");
        QelThrowMemoryError();
    }
    if (IsFirstOfAllPasses(request.renderState)) plane->resetTileStats();
    return plane;
}

QelRaytraceResult QelTracedPicture::Trace(const QelRaytraceRequest& request, Kind kind,
                                          ZYN::IScene* scene) {
    const ZYN::IRect2D canvas = CanvasOf(request);
    const ZYN::IRect2D tile = TileOf(request).intersect({0, 0, canvas.mnWidth, canvas.mnHeight});
    if (tile.isEmpty()) return {};
    const ZYN::IRect2D place =
        kind == Kind::Final ? tile : tile.movedBy(-TileOf(request).mnX, -TileOf(request).mnY);

    const bool addsUp = kind == Kind::Final && request.renderState.progressivePass > 0;
    if (!addsUp) Clear(place, fRenderer->getFramebuffer().get());

    const bool canCancel = kind == Kind::Final;
    const ZYN::Ref<HostProgress> progress(new HostProgress(canCancel ? request.progress : nullptr));
    for (const QelTracedView& view : QelPlanTracedViews(request)) {
        fCamera.Aim(view, request, scene);
        QelPlaceTracedBackdrop(request, view.mirrored, scene->getBackground0().get());
        const ZYN::RenderResult end = fRenderer->render(
            {.mpScene = scene,
             .mTarget = place,
             .mnFrameX = tile.mnX,
             .mnFrameY = tile.mnY,
             .mnFrameWidth = canvas.mnWidth,
             .mnFrameHeight = canvas.mnHeight,
             .mpProgress = progress.get(),
             .mImageRegion = view.place,
             .mWantedRegion = view.place ? std::optional(view.wanted) : std::nullopt});
        if (end == ZYN::RenderResult::Cancelled || progress->IsCancelled())
            return {QelRaytraceResult::Cancelled, QEL_ERROR_NONE};
        if (end == ZYN::RenderResult::NoMemory) QelThrowMemoryError();
        const bool done = end == ZYN::RenderResult::Done;
        QEL_ASSERT(done, "ZYN: ERROR: Render failed.  Scene->render returned false.");
        if (!done) return kFailed;
    }
    return {};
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
    const ZYN::Ref<ZYN::IFramebuffer> plane = PreparePlane(request, kind);
    fRenderer->setFramebuffer(plane);
    const QelRaytraceResult result = Trace(request, kind, scene);
    if (result.status == QelRaytraceResult::Failed) return result;

    const ZYN::IRect2D tile = TileOf(request);
    const QelTracedColors colors = kind == Kind::FaceIDs ? QelTracedColors::FaceIDs
                                   : kind == Kind::Draft ? QelTracedColors::Straight
                                                         : QelTracedColors::Premultiplied;
    const bool isFinal = kind == Kind::Final;
    QelCopyTracedPixels(*plane, isFinal ? tile.mnX : 0, isFinal ? tile.mnY : 0, colors,
                        request.target);
    const QelViewShare& view = request.views.share;
    if (isFinal && result.status == QelRaytraceResult::Done && view.number == view.count - 1)
        fTileReport->Write(fFinalPlanes, request);
    return result;
}
