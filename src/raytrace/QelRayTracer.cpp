#include "raytrace/QelRayTracer.h"

#include <array>
#include <cstring>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "raytrace/look/QelTracedObjects.h"
#include "raytrace/picture/QelTileReport.h"
#include "raytrace/picture/QelTracedPicture.h"
#include "raytrace/scene/QelTracedScene.h"
#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
#include "records/QelRenderState.h"

class QelRayTracer::Bridge {
public:
    Bridge(bool isPreview, QelTileReport* tileReport) try
        : fContext(QelCreateTracerContext()), fScene(fContext, isPreview), fTileReport(tileReport) {
    } catch (...) { // the ray tracer throws nothing but its lack of memory
        QelThrowMemoryError();
    }

    QelRaytraceResult Render(const QelRaytraceRequest& request) {
        // An earlier failure left a scene that couldn't be cleared.
        if (fIsBroken) throw qel_exception(QEL_ERROR_MEMORY);
        if (!request.displayList.rootNode) throw qel_exception(QEL_ERROR_BAD_DATA);
        QelRenderState& state = request.renderState;
        // Hosts read there for which part of the picture edges and points got their widths.
        if (request.settings.render_edges || request.settings.render_points)
            state.viewRect = request.target.allTileRect;
        const bool isProgressive = state.renderQuality == kRenderQualityFinal;
        if (isProgressive)
            QelLogPrint("ZYN: PROGRESSIVE: >>>>>>>>>> Render pass #%d <<<<<<<<<<\n",
                        state.progressivePass);
        if (!isProgressive || state.progressivePass == 0)
            fScene.Update(request);
        else
            fScene.FollowHost(request);
        if (!fScene.Get()) { // only the first pass of a picture loads it
            QelLogPrint("\tZYN: WARNING: Scene is NULL but renderpass is %d (not equal to 0)!\n",
                        state.progressivePass);
            throw qel_exception(QEL_ERROR_RENDER_ABORTED);
        }
        return GetPicture(request.half).Render(request, fScene.Get());
    }

    void CleanUpAfterFailure() {
        QelLogPrint(
            "\tZYN: Setup or render failed.  Exception caught.  Attempting to destroy scene.\n");
        try {
            fScene.Clear();
        } catch (...) {
            fIsBroken = true;
            QEL_ASSERT(!fIsBroken,
                       "ZYN: Attempted scene destruction failed.  ZYN will no longer render");
        }
    }

    QelTracedScene& Scene() { return fScene; }

private:
    // Passes add up in each half's own picture. One that isn't traced any more gives its memory
    // back.
    QelTracedPicture& GetPicture(const QelRenderShare& half) {
        if (half.count == 1) fPictures[size_t(1 - half.number)].reset();
        std::unique_ptr<QelTracedPicture>& picture = fPictures[size_t(half.number)];
        if (!picture) picture = std::make_unique<QelTracedPicture>(fContext, fTileReport);
        return *picture;
    }

    const ZYN::Ref<ZYN::IContext> fContext;
    QelTracedScene fScene;
    QelTileReport* const fTileReport;
    std::array<std::unique_ptr<QelTracedPicture>, 2> fPictures;
    bool fIsBroken = false;
};

QelRayTracer::QelRayTracer() : QelRayTracer(Purpose::Scene) {}

QelRayTracer::QelRayTracer(Purpose purpose)
    : fPurpose(purpose), fTileReport(std::make_unique<QelTileReport>()) {
    GetBridge();
}

QelRayTracer::~QelRayTracer() { Release(); }

QelRayTracer::Bridge& QelRayTracer::GetBridge() {
    if (!fBridge)
        fBridge = std::make_unique<Bridge>(fPurpose == Purpose::MaterialPreview, fTileReport.get());
    return *fBridge;
}

void QelRayTracer::Release() {
    if (!fBridge) return;
    fBridge.reset();
    QelLogPrint("\tZYN: Deallocate Done!\n");
}

QelRaytraceResult QelRayTracer::DoRaytrace(const QelRaytraceRequest& request) {
    QelRaytraceResult result = {QelRaytraceResult::Failed, QEL_ERROR_MEMORY};
    try {
        result = GetBridge().Render(request);
    } catch (const qel_exception& exception) {
        result.error = exception.code;
    } catch (...) { // the ray tracer throws nothing but its lack of memory
    }
    if (result.status == QelRaytraceResult::Failed && fBridge) fBridge->CleanUpAfterFailure();
    if (result.status == QelRaytraceResult::Done)
        QelLogPrint(
            "\tZYN DoRaytrace() is done, raytracing has finished properly, not canceled, "
            "returning 1\n");
    if (result.status == QelRaytraceResult::Cancelled)
        QelLogPrint("\tZYN DoRaytrace() is done, raytracing has been CANCELED!, returning 0\n");
    return result;
}

void QelRayTracer::UpdateTexture(const QelTextureKey& key, const QelRect& changed,
                                 const QelRenderState& renderState,
                                 const QelDisplayList& displayList) {
    QelLogPrint("\tZYN: Updating texture...\n");
    GetBridge().Scene().UpdateTexture(key, changed, renderState, displayList);
}

void QelRayTracer::ReleaseTextures() {
    if (fBridge) fBridge->Scene().ReleaseTextures();
}

void QelRayTracer::ForceFullReload() {
    if (fBridge) fBridge->Scene().ForceFullReload();
}

QelMaterialPreviewRayTracer::QelMaterialPreviewRayTracer()
    : QelRayTracer(Purpose::MaterialPreview), fPreviewed(std::make_unique<QelMaterial>()) {}

QelMaterialPreviewRayTracer::~QelMaterialPreviewRayTracer() = default;

bool QelMaterialPreviewRayTracer::SetPreviewMaterial(const QelMaterial& material) {
    bool recache = !strncmp(material.name, "sphere_recache", sizeof material.name);
    if (!recache) {
        for (int slot = 0; slot < kMax3DMapTypes; ++slot) {
            const QelTextureMatProp& before = fPreviewed->maps[slot];
            const QelTextureMatProp& now = material.maps[slot];
            recache |= before.textureID != now.textureID ||
                       (now.textureID != -1 &&
                        strncmp(before.textureName, now.textureName, sizeof now.textureName) != 0);
        }
        *fPreviewed = material;
        fPreviewed->extension = nullptr; // the host's
    }
    if (recache) ReleaseTextures();
    return recache;
}
