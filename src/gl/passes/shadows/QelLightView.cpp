#include "gl/passes/shadows/QelLightView.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "math/QelSSEVector.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"

namespace {

constexpr float kNearest = 1.0f / 1024; // of the farthest distance

QelSSEBoundingBox SeenFrom(const QelSSEMatrix& worldToLight, const QelSSEBoundingBox& box) {
    QelSSEBoundingBox seen;
    seen.ExtendByTransformedBox(worldToLight, box);
    return seen;
}

float DiagonalOf(const QelSSEBoundingBox& box) { return Length(box.max - box.min); }

// Maps show a little more than the camera does, in steps, so that they stay while it moves. Whoever
// starts anew finds the same ones.
float RoundUp(float distance) {
    constexpr float kSteps = 2; // until it has doubled
    return distance > 0 ? std::exp2(std::ceil(std::log2(distance) * kSteps) / kSteps) : distance;
}

// The part of the box that is seen, from the light.
QelSSEBoundingBox RoundUp(const QelSSEBoundingBox& seen, const QelSSEBoundingBox& box) {
    constexpr float kSteps = 16; // at least, across what is seen
    const float4 size = seen.max - seen.min;
    const float step = std::exp2(std::floor(std::log2(std::max(size.x, size.y) / kSteps)));
    if (!(step > 0)) return seen;
    const auto down = [=](float x) { return std::floor(x / step) * step; };
    const auto up = [=](float x) { return std::ceil(x / step) * step; };
    return {Max(box.min, float4(down(seen.min.x), down(seen.min.y), seen.min.z, 1)),
            Min(box.max, float4(up(seen.max.x), up(seen.max.y), seen.max.z, 1))};
}

// How far a surface is moved away from the light, in scene units. More would let light in where a
// wall meets the floor.
float GapFor(const QelShadowBounds& bounds) { return 0.0006f * DiagonalOf(bounds.casters); }

std::optional<QelLightView> LookFromAfar(const float4& towardsLight,
                                         const QelShadowBounds& bounds) {
    float4 way = Normalized(float4(-towardsLight.x, -towardsLight.y, -towardsLight.z, 0));
    if (Length(way) == 0) way = {0, 0, 1, 0};
    const bool looksAlongX = std::fabs(way.x) > 0.9999f;
    const QelVector3 up = looksAlongX ? QelVector3{0, -1, 0} : QelVector3{-1, 0, 0};
    const auto worldToLight = AffineInverse(CameraToWorld({0, 0, 0}, ToVector3(way), up));
    if (!worldToLight) return std::nullopt;

    // Only where a shadow can meet what is seen. Soft shadows look at what lies beside it, too.
    constexpr float kBeside = 0.25f;
    const QelSSEBoundingBox casters = SeenFrom(*worldToLight, bounds.casters);
    const QelSSEBoundingBox receivers = SeenFrom(*worldToLight, bounds.receivers);
    const QelSSEBoundingBox both(Max(casters.min, receivers.min), Min(casters.max, receivers.max));
    const bool isBefore = receivers.min.z > casters.max.z;
    if (both.min.x > both.max.x || both.min.y > both.max.y || isBefore) return std::nullopt;
    auto [low, high] = RoundUp(both, casters);
    const float least = 0.01f * DiagonalOf(bounds.casters);
    // As wide as it is high, or penumbras would be wider one way than the other.
    const float widest = std::max(high.x - low.x, high.y - low.y);
    const float side = widest + 2 * std::max(widest * kBeside, least);
    const float4 middle = (low + high) * 0.5f;
    low = middle - float4(side / 2);
    high = middle + float4(side / 2);

    QelLightView view;
    view.worldToLight = *worldToLight;
    const float gap = GapFor(bounds);
    view.nearDistance = -casters.max.z - gap; // nothing nearer lies in a shadow
    view.farDistance = view.nearDistance + RoundUp(casters.max.z - receivers.min.z + 2 * gap);
    view.bias = gap / (view.farDistance - view.nearDistance);
    view.width = high.x - low.x;
    const auto projection =
        OrthographicProjection({low.x, high.x, low.y, high.y, view.nearDistance, view.farDistance});
    if (!projection) return std::nullopt;
    view.projection = *projection;
    return view;
}

// From where the light stands, `angle` radians wide.
std::optional<QelLightView> LookFromPlace(const QelSSEMatrix& lightToWorld, float angle,
                                          float nearDistance, float farDistance,
                                          const QelShadowBounds& bounds) {
    const auto worldToLight = AffineInverse(lightToWorld);
    if (!worldToLight || !(farDistance > 0)) return std::nullopt;
    QelLightView view;
    view.worldToLight = *worldToLight;
    view.farDistance = farDistance = RoundUp(farDistance);
    view.nearDistance = std::clamp(nearDistance, farDistance * kNearest, farDistance * 0.5f);
    const float side = view.nearDistance * std::tan(angle / 2);
    const auto projection =
        PerspectiveProjection({-side, side, -side, side, view.nearDistance, view.farDistance});
    if (!projection) return std::nullopt;
    view.projection = *projection;

    // Depths lie the closer together the farther away they are.
    const float4 light = lightToWorld.columns[3];
    const float middle = std::max(Length(bounds.casters.Centre() - light), view.nearDistance);
    view.bias = GapFor(bounds) * view.nearDistance / (middle * middle);
    constexpr float kRounding = 2 * std::numeric_limits<float>::epsilon();
    view.rounding = kRounding * Length(ToVector3(light)) / middle;
    return view;
}

// A light that stands off sees all that throws shadows in one narrow view, which shows it larger.
// Nothing for others.
std::optional<QelLightView> LookAtCasters(const float4& place, float widest,
                                          const QelShadowBounds& bounds) {
    constexpr float kApart = 1.5f;  // from the middle, in radii
    constexpr float kMargin = 1.2f; // soft shadows look at what lies beside it, too
    const float4 middle = bounds.casters.Centre();
    const float radius = DiagonalOf(bounds.casters) / 2, distance = Length(middle - place);
    if (!(distance > kApart * radius)) return std::nullopt;
    const float angle = 2 * std::atan(kMargin * std::tan(std::asin(radius / distance)));
    if (angle > widest) return std::nullopt;
    const QelSSEMatrix lightToWorld = CameraToWorld(ToVector3(place), ToVector3(middle));
    const QelSSEMatrix worldToLight =
        AffineInverse(lightToWorld).value_or(QelSSEMatrix::Identity());
    return LookFromPlace(lightToWorld, angle, distance - radius,
                         -SeenFrom(worldToLight, bounds.receivers).min.z, bounds);
}

std::optional<QelLightView> LookFromSpot(const QelGLCachedLight& light,
                                         const QelShadowBounds& bounds) {
    constexpr float kRoom = 2, kWidest = 170; // degrees
    const float angle = QelDegToRad(std::clamp(light.light.falloff + kRoom, kRoom, kWidest));
    if (const auto view = LookAtCasters(light.position, angle, bounds)) return view;
    const QelSSEMatrix lightToWorld =
        CameraToWorld(ToVector3(light.position), ToVector3(light.target));
    const QelSSEMatrix worldToLight =
        AffineInverse(lightToWorld).value_or(QelSSEMatrix::Identity());
    return LookFromPlace(lightToWorld, angle, -SeenFrom(worldToLight, bounds.casters).max.z,
                         -SeenFrom(worldToLight, bounds.receivers).min.z, bounds);
}

// All faces have one depth range, so that shadows go on from one to the next.
std::optional<QelLightView> LookFromPoint(const QelGLCachedLight& light, int face,
                                          const QelShadowBounds& bounds) {
    // The filter reads beside the face that a direction belongs to: for soft shadows up to a tenth
    // of the map.
    constexpr float kAngle = 100, kSoftAngle = 110, kQuarter = float(M_PI) / 2;
    const float angle = QelDegToRad(light.light.softness > 0 ? kSoftAngle : kAngle);
    const float4& place = light.position;
    // All faces show the same then, whichever a direction belongs to.
    if (const auto view = LookAtCasters(place, kQuarter, bounds)) return view;
    const QelSSEMatrix turns[] = {QelSSEMatrix::Identity(), RotationY(2 * kQuarter),
                                  RotationY(kQuarter),      RotationY(-kQuarter),
                                  RotationX(kQuarter),      RotationX(-kQuarter)};
    const float4 nearest = Min(Max(place, bounds.casters.min), bounds.casters.max);
    float farthest = 0;
    for (int corner = 0; corner < 8; ++corner)
        farthest = std::max(farthest, Length(bounds.receivers.Corner(corner) - place));
    // The corner of a face sees its near plane at this multiple of its distance.
    const float atCorner = std::sqrt(1 + 2 * std::pow(std::tan(angle / 2), 2.0f));
    return LookFromPlace(Translation(ToVector3(place)) * turns[face], angle,
                         Length(nearest - place) / atCorner, farthest, bounds);
}

} // namespace

std::optional<QelLightView> QelLookFromLight(const QelGLCachedLight& light, int face,
                                             const QelShadowBounds& bounds) {
    switch (light.light.type) {
        case kQelLightInfinite:
            return LookFromAfar(light.position, bounds);
        case kQelLightSpot:
            return LookFromSpot(light, bounds);
        case kQelLightPoint:
            return LookFromPoint(light, face, bounds);
        default:
            return std::nullopt;
    }
}
