/*
 * Estimates where a mesh lies in the frame and in eye space, and from two such places whether
 * glass at one shows the other. The estimate leans towards yes: unknown places and overlapping
 * rectangles count as shown, and only then are angles compared.
 */
#include "gl/glass/QelGlassPlace.h"

#include <algorithm>
#include <cmath>

#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"

bool QelGlassPlace::Shows(const QelGlassPlace& other, float ior, bool isOrthographic) const {
    if (!IsKnown() || !other.IsKnown()) return true;
    if (left <= other.right && other.left <= right && low <= other.high && other.low <= high)
        return true;
    // The farther out a ray meets a ball, the more it is turned. From here on only a trace is left.
    constexpr float kRim = 0.93f; // of the radius
    // A ray is bent equally on entering and leaving the ball. With an ior of 1.5 this is 2 * (68.4
    // - 38.3), about 60 degrees; with 1 it is 0.
    const float turn = 2 * (std::asin(kRim) - std::asin(kRim / std::max(ior, 1.0f)));
    const QelVector3 way = other.centre - centre;
    const float distance = Length(way);
    // Also keeps the quotient for asin() below 1.
    if (distance <= other.radius) return true;
    const QelVector3 view = isOrthographic ? QelVector3{0, 0, -1} : Normalized(centre);
    const float aside = std::acos(std::clamp(Dot(way, view) / distance, -1.0f, 1.0f));
    // The nearest edge of the other ball counts, not its centre.
    return aside - std::asin(other.radius / distance) < turn;
}

QelGlassPlace QelFindGlassPlace(const QelBoundingBox9& box, const QelSSEMatrix& meshToEye,
                                const QelSSEMatrix& eyeToClip) {
    if (!IsSet(box) || !(Length(Extent(box)) > 0)) return {};
    const QelSSEMatrix toClip = eyeToClip * meshToEye;
    QelGlassPlace place = {2, -2, 2, -2, {0, 0, 0}, 0};
    for (int corner = 0; corner < 8; corner++) {
        const float4 at =
            toClip * float4(corner & 1 ? box.xMax : box.xMin, corner & 2 ? box.yMax : box.yMin,
                            corner & 4 ? box.zMax : box.zMin, 1);
        // Dividing by w is meaningless for a corner behind the eye, so one such corner makes the
        // whole place unknown.
        if (!(at.w > 0) || at.z < -at.w) return {};
        const float x = at.x / at.w, y = at.y / at.w;
        place.left = std::min(place.left, x);
        place.right = std::max(place.right, x);
        place.low = std::min(place.low, y);
        place.high = std::max(place.high, y);
    }
    const QelVector3 extent = Extent(box), scale = ScaleOf(meshToEye);
    place.centre = TransformPoint(meshToEye, Centre(box));
    place.radius =
        std::max({extent.x, extent.y, extent.z}) * std::max({scale.x, scale.y, scale.z}) / 2;
    return place;
}
