// Hands views to the ray tracer.
#pragma once

#include <memory>

#include "engine/plan/QelDefaultLights.h"
#include "gl/frame/QelGLView.h"
#include "raytrace/QelRayTracer.h"
#include "scene/frame/QelBoundRecord.h"
#include "scene/frame/QelFramePlan.h"

struct QelDrawBuffer;
struct QelRenderSettings;

enum class QelTraceEnd { kDone, kCancelled };

// For what a picture still needs after a cancel, in place of the host's progress function.
inline uint8_t QelStopAtOnce(uint32_t, uint32_t) { return 0; }

class QelRaytracePass {
public:
    // `inBetween` makes the backgrounds of views that the host has no picture for.
    explicit QelRaytracePass(QelInBetweenPixels* inBetween) : fInBetween(inBetween) {}

    // Renders the tile of `target`. A style that the ray tracer doesn't know gives an empty
    // picture. After a cancel the host isn't asked for its progress function again. Throws
    // qel_exception when the ray tracer fails.
    QelTraceEnd Draw(const QelBoundRecord& bound, const QelFramePlan& plan, const QelGLView& view,
                     const QelRenderSettings& settings, QelDrawBuffer& target);

    // Which of the parts comes next that a large tile is drawn in: for the host they are one
    // picture, whose progress it follows.
    void SetPart(const QelViewShare& part) { fPart = part; }

    // The host's material "sphere", or "sphere_recache" when its textures have changed, on the
    // host's model. Without either the picture stays as it is.
    QelTraceEnd DrawMaterialPreview(const QelBoundRecord& bound, const QelGLView& view);

    void UpdateTexture(const QelBoundRecord& bound, const QelTextureKey& key);
    void ReleaseTextures();
    // Drops the ray tracer's copy of the scene. The material preview keeps its own, marked as out
    // of date.
    void Release();

private:
    QelTraceEnd Trace(QelRayTracer& tracer, const QelRaytraceRequest& request,
                      const QelBoundRecord& bound);

    QelInBetweenPixels* const fInBetween;
    QelDefaultLights fDefaultLights;
    int fPreviews = 0; // for the log
    QelViewShare fPart;
    std::unique_ptr<QelRayTracer> fTracer;
    std::unique_ptr<QelMaterialPreviewRayTracer> fPreviewTracer;
};
