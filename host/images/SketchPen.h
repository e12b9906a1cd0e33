// What the sketch style hatches with.
#pragma once

struct QelDrawBuffer;

// Sixteen squares of strokes, from paper in the first row to the darkest in the last. Each
// tiles without seams. The pixels come from the C heap, where the engine frees them.
void DrawSketchPen(QelDrawBuffer* image);
