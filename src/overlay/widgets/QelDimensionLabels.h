// Writes the size of the scene beside it, on the ground or on another plane that the host chooses.
#pragma once

#include <string>

#include "overlay/controls/QelControlShapes.h"

struct QelBoundingBox9;
struct QelRenderState;
struct QelScene;

class QelDimensionLabels {
public:
    // `lowest` is where the ground lies. Hidden by the scene unless the host has chosen a plane.
    void Draw(const QelControlFrame& frame, const QelScene& scene, const QelRenderState& state,
              const QelBoundingBox9& lowest);

private:
    struct Side;
    void AddLabels(QelControlShapes& shapes, const QelControlFrame& frame, const Side& side);

    // Of the last frame. Their images aren't needed any more when the texts change.
    std::string fTexts[2];
};
