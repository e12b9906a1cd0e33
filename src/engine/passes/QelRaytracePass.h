// Hands views to the ray tracer.
#pragma once

#include <memory>

#include "engine/plan/QelDefaultLights.h"
#include "engine/plan/QelFramePlan.h"
#include "engine/plan/QelPlanLayers.h"
#include "gl/frame/QelGLView.h"
#include "raytrace/QelRayTracer.h"
#include "scene/frame/QelBoundRecord.h"

struct QelDrawBuffer;
struct QelRenderSettings;

class QelRaytracePass {
public:
    // `inBetween` makes the backgrounds of views that the host has no picture for.
    explicit QelRaytracePass(QelInBetweenPixels* inBetween) : fInBetween(inBetween) {}

    // Before each call of the host's. However many renders it takes, for the host they are one,
    // whose progress it follows and may cancel.
    void BeginCall() {
        fPart = fPass = {};
        fIsCancelled = false;
    }
    // Which of the parts comes next that a large tile is drawn in.
    void SetPart(const QelRenderShare& part) { fPart = part; }
    // Which pass comes next of a picture that gets all of them in one call.
    void SetPass(const QelRenderShare& pass) { fPass = pass; }

    // Renders the tile of `target`. A style that the ray tracer doesn't know gives an empty
    // picture. Throws qel_exception when the ray tracer fails.
    void Draw(const QelBoundRecord& bound, const QelFramePlan& plan, const QelLayer& layer,
              QelDrawBuffer& target);

    // Whether the host has cancelled. What is drawn from then on ends at once, and shows what the
    // passes before have given it.
    bool IsCancelled() const { return fIsCancelled; }

    // The host's material "sphere", or "sphere_recache" when its textures have changed, on the
    // host's model. Without either the picture stays as it is.
    void DrawMaterialPreview(const QelBoundRecord& bound, const QelGLView& view);

    void UpdateTexture(const QelBoundRecord& bound, const QelTextureKey& key);
    void ReleaseTextures();
    // Drops the ray tracer's copy of the scene. The material preview keeps its own, marked as out
    // of date.
    void Release();

private:
    void Trace(QelRayTracer& tracer, QelRaytraceRequest& request, const QelBoundRecord& bound);

    QelInBetweenPixels* const fInBetween;
    QelDefaultLights fDefaultLights;
    int fPreviews = 0; // for the log
    QelRenderShare fPart, fPass;
    bool fIsCancelled = false;
    std::unique_ptr<QelRayTracer> fTracer;
    std::unique_ptr<QelMaterialPreviewRayTracer> fPreviewTracer;
};
