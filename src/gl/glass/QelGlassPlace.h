// Where a mesh is in the view. Tells which others one sees through it when it is of glass.
#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelBoundingBox9.h"

struct QelGlassPlace {
    // Of the frame, in clip space: beyond it on all sides where nobody can tell.
    float left = -2, right = 2, low = -2, high = 2;
    // In eye space; without a radius it may be anywhere.
    QelVector3 centre = {0, 0, 0};
    float radius = 0;

    bool IsKnown() const { return radius > 0; }
    // Whether as glass it shows more of the other one than a trace in its rim.
    bool Shows(const QelGlassPlace& other, float ior, bool isOrthographic) const;
};

// Of what lies in the box. Unknown where the box reaches out of the view to the eye's side.
QelGlassPlace QelFindGlassPlace(const QelBoundingBox9& box, const QelSSEMatrix& meshToEye,
                                const QelSSEMatrix& eyeToClip);
