// Writes the size of the scene beside it, on the ground or on another plane that the host chooses.
#pragma once

#include <string>

#include "overlay/controls/QelControlShapes.h"

struct QelRenderState;
struct QelScene;

class QelDimensionLabels {
public:
    // On the ground they are hidden by the scene, unless they lie over all.
    void Draw(const QelControlFrame& frame, const QelScene& scene, const QelRenderState& state,
              const float4& ground, bool overAll);

private:
    struct Side;
    void AddLabels(QelControlShapes& shapes, const QelControlFrame& frame, const Side& side);

    // Of the last frame. Their images aren't needed any more when the texts change.
    std::string fTexts[2];
};
