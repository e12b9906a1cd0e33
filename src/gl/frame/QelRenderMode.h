// The style in which one pass draws.
#pragma once

#include <cstdint>
#include <optional>

#include "records/QelRenderStyle.h"
#include "records/QelTypes.h"

enum class QelPrimitive : uint8_t { kPoints, kLines, kTriangles, kVolume };

struct QelRenderMode {
    QelPrimitive primitive = QelPrimitive::kTriangles;
    QelRenderStyle shading = k3DStyleSmooth;
    bool lit = true;         // by the scene's lights, through the materials' programs
    bool pushedBack = false; // faces make room in depth for the lines or points over them
    bool cullBackFaces = false;
    bool exactColors = false; // they are read as numbers: nothing is blended or smoothed
    QelVector3 color = {0, 0, 0};
    float opacity = 1;
    float size = 1;        // width of lines or diameter of points, in pixels
    float creaseAngle = 0; // degrees; up to 1 lines are the outlines of faces, above it edges
    int32_t mapSlot = 0;   // QelMapType that the unlit-texture and paint-mask styles show
    bool smoothLines = false;
};

// What one side of a view shows: a mode for each kind of primitive that is drawn.
struct QelSideLook {
    std::optional<QelRenderMode> volume;
    std::optional<QelRenderMode> faces; // in k3DStyleDepthNoColor when they only hide what's behind
    std::optional<QelRenderMode> lines;
    std::optional<QelRenderMode> points;

    bool IsEmpty() const { return !volume && !faces && !lines && !points; }
};
