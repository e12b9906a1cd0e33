// The plane that cuts the scene. The current render settings hold on its positive side, the context
// settings on its negative one.
#pragma once

#include <optional>

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelRenderState.h"

// In world space; none if the scene isn't cut. Settings that give no plane cut at x = 0.
std::optional<float4> QelGetCrossSectionPlane(const QelRenderState& state);

// As near to the plane, rounding may put a point on either side of it.
float QelGetCutMargin(const QelRenderState& state);

// Of the line where the plane meets the meshes, in pixels of the host's picture. What can't be one
// counts as 1.
float QelGetCutLineWidth(const QelRenderSettings& settings);

// Remembers where the scene was cut. While someone types a number, say, the host's settings may
// give no plane; the cut then stays where it was.
class QelLastCrossSection {
public:
    // The settings, with the last plane in place of one that isn't valid. They become the last.
    QelClipPlaneSettings Correct(const QelClipPlaneSettings& settings);

private:
    QelClipPlaneSettings fLast = {};
};

// The same plane in another space. `toOldSpace` transforms from the new space to the plane's own.
float4 QelTransformPlane(const float4& plane, const QelSSEMatrix& toOldSpace);
