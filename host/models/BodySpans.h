// Where a model is solid, as a scanner or a printer has to know it.
#pragma once

#include <vector>

#include "records/QelScene.h"

// A stretch inside a body, on a line that runs along the x axis.
struct BodySpan {
    int row, layer; // of the line, counted along y and z
    float from, to;
    int material;
};

// The lines are the middles of `rows` x `layers` equal cells of the scene's box, which must be
// measured. Meshes must be prepared; where one has holes, lines may miss it.
std::vector<BodySpan> FindBodySpans(const QelScene& scene, int rows, int layers);
