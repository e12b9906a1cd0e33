// The viewpoints of a ray-traced picture: one for most pictures, one for each strip when several
// views stand side by side.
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
};

// How many horizontal views the picture shows.
int QelCountTracedViews(const QelRaytraceRequest& request);

// Views that the tile doesn't touch are left out.
std::vector<QelTracedView> QelPlanTracedViews(const QelRaytraceRequest& request);

// Gives the scene a camera, or changes the one that it has.
class QelTracedCamera {
public:
    // Throws qel_exception without memory.
    explicit QelTracedCamera(const ZYN::Ref<ZYN::IContext>& context);

    void Aim(const QelTracedView& view, const QelRaytraceRequest& request,
             ZYN::IScene* scene) const;

private:
    const ZYN::Ref<ZYN::IContext> fContext;
    const ZYN::Ref<ZYN::IConstTransformer> fPlace;
};
