// What a view is put together from. Which renderer draws which half of a cut scene, in which order,
// and who shows the ground and the cut is decided here, once for each view; QelCameraView only
// carries it out.
#pragma once

#include <optional>
#include <vector>

#include "engine/plan/QelGLReadiness.h"
#include "gl/frame/QelGLView.h"
#include "scene/frame/QelBoundRecord.h"

struct QelRenderSettings;

struct QelLayer {
    enum Kind {
        kDrawn,   // a half, or the whole scene, by OpenGL
        kTraced,  // by the ray tracer
        kStandIn, // by the ray tracer, quickly and at once, since OpenGL can't
        kScan,    // by OpenGL: a half as a volume, with the cut
        kGround,  // by OpenGL: what the ground shows of the scene, and nothing else
        kCut,     // by OpenGL: the plane and the outline of the cut
        kOutline, // by OpenGL: the outline again, which the near half of a mixed picture covers
    };
    Kind kind;
    const QelRenderSettings* settings;
    QelGLView view = {};
    bool marksCut = false; // the ray tracer shows the plane and the outline, since OpenGL doesn't
    QelRenderShare half = {}; // of two traced ones, the far one first: each has its own passes
    const char* fallbackReason = nullptr; // why OpenGL can't draw it, or null

    bool IsTraced() const { return kind == kTraced || kind == kStandIn; }
};

// Who draws a half of a cut scene, or the whole of one that isn't cut: a layer of one of the first
// four kinds that still lacks its view, or none when there is nothing to draw. `gl` is usable if
// OpenGL draws in this frame, and `floatPixels` tells of the host's buffer.
std::optional<QelLayer> QelPlanHalf(const QelRenderSettings& half, int renderQuality,
                                    const QelGLReadiness& gl, bool floatPixels);

// The farthest first; empty when there is nothing to draw.
std::vector<QelLayer> QelPlanLayers(const QelBoundRecord& bound, const QelGLView& view,
                                    const QelGLReadiness& gl, bool floatPixels);
