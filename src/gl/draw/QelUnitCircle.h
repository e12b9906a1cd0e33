// How the drawing caches cut circles into straight pieces.
#pragma once

#include <cmath>

#include "math/QelScalar.h"
#include "math/float4.h"

constexpr float kQelFullCircle = 6.2831855f;

inline float4 QelUnitCirclePoint(float radians) {
    return float4(std::cos(radians), std::sin(radians), 0, 1);
}

// An arc in equal segments of at most the given size. `sweep` may be negative. It goes round once
// at most, and NaN gives no arc.
struct QelArc {
    QelArc(float start, float sweep, int degreesPerSegment)
        : segments(
              degreesPerSegment > 0 && std::fabs(sweep) > 0
                  ? int(std::ceil(std::fmin(std::fabs(sweep), 360.0f) / float(degreesPerSegment)))
                  : 0),
          start(start),
          span(segments ? std::fmax(-360.0f, std::fmin(sweep, 360.0f)) / float(segments) : 0) {}

    float4 At(int i) const { return QelUnitCirclePoint(QelDegToRad(start + float(i) * span)); }

    int segments;
    float start, span; // degrees
};
