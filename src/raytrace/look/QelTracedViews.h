// The viewpoints of a ray-traced picture: one for most pictures, one for each strip when several
// views stand side by side, and for screens with several views one that has an eye for each.
#pragma once

#include <optional>
#include <vector>

#include "records/QelTypes.h"
#include "zyn/math/IRect2D.h"
#include "zyn/zyn.h"

struct QelRaytraceRequest;

struct QelTracedView {
    QelMatrix cameraToWorld;
    float eyeOffset = 0;
    float convergence = 0;
    bool mirrored = false;
    int mixedViews = 0;   // that the camera itself mixes; 0: it has this one view
    int number = -1;      // of a view among several
    float widthShare = 1; // of the picture's width
    // In pixels of the canvas: where the view stands, and what of it is to be rendered.
    std::optional<ZYN::IRect2D> place = {};
    ZYN::IRect2D wanted = {};
    // Where neighbouring pixels show different views: those, and which of them each pixel shows.
    std::vector<QelTracedView> eyes = {};
    ZYN::IMixedCamera::Pattern pattern = {};
};

// How many horizontal views the picture shows.
int QelCountTracedViews(const QelRaytraceRequest& request);

// Whether the three colours of a pixel show a view each, and need a render of their own.
bool QelAreTracedColorsApart(const QelRaytraceRequest& request);

// Views that the tile doesn't touch are left out. `color` counts from red, and matters for colours
// that are apart.
std::vector<QelTracedView> QelPlanTracedViews(const QelRaytraceRequest& request, int color);

// Gives the scene its camera.
class QelTracedCamera {
public:
    explicit QelTracedCamera(const ZYN::Ref<ZYN::IContext>& context) : fContext(context) {}

    // Throws qel_exception without memory.
    void Aim(const QelTracedView& view, const QelRaytraceRequest& request, ZYN::IScene* scene);

private:
    // Cameras are kept, since a lens takes a moment to prepare.
    struct Eye {
        ZYN::Ref<ZYN::ICamera> camera;
        ZYN::Ref<ZYN::IConstTransformer> place;
    };
    void Aim(const QelTracedView& view, const QelRaytraceRequest& request, Eye* eye) const;

    const ZYN::Ref<ZYN::IContext> fContext;
    std::vector<Eye> fEyes;
    ZYN::Ref<ZYN::IMixedCamera> fMixed;
};
