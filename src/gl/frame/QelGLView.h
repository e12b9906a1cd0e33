// The point of view of a pass: camera, cut and mirror. Made anew for each view.
#pragma once

#include <optional>

#include "math/float4.h"
#include "records/QelTypes.h"
#include "scene/frame/QelRenderShare.h"
#include "scene/frame/QelViewNumber.h"

class QelGLCamera;

// The mirror image that the ground shows: everything is drawn turned about the ground plane.
struct QelGLMirror {
    float4 plane;     // in eye space; what lies behind it isn't drawn
    QelMatrix matrix; // the reflection, in world space
};

struct QelGLView {
    const QelGLCamera* camera = nullptr;
    std::optional<float4> cut; // in eye space: what lies on its negative side goes
    bool showsGround = true;   // with the shadows and mirror images on it
    std::optional<QelGLMirror> mirror;
    QelViewNumber number = {};
    QelRenderShare share = {}; // for the ray tracer
};
