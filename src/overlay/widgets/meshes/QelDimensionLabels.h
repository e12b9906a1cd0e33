// Writes the size of the scene beside it, on the ground or on another plane that the host chooses.
#pragma once

#include <string>

#include "overlay/controls/QelControlShapes.h"

struct QelRenderState;
struct QelScene;

class QelDimensionLabels {
public:
    // On the ground the scene hides them, unless `overAll` is set.
    void Draw(const QelControlFrame& frame, const QelScene& scene, const QelRenderState& state,
              const float4& ground, bool overAll);

private:
    struct Side;
    void AddLabels(QelControlShapes& shapes, const QelControlFrame& frame, const Side& side);

    struct Label {
        std::string text;
        std::string key; // by which the host draws it
    };
    // Those of the last frame. An image isn't needed any more when its text changes.
    Label fLabels[2];
};
