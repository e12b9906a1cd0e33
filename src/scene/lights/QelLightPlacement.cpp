#include "scene/lights/QelLightPlacement.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/lights/QelLights.h"

namespace {

constexpr float kSpotExponent = 3.0f;

void PlaceLight(QelLight* light, const QelVector3& position, const QelVector3& target) {
    QelLightSetPositionAndTarget(light, &position, &target);
}

} // namespace

QelSpotLightOffsets QelSpotLightPlacementOverPlane(float a, float b, float c, float d) {
    constexpr float kQuarterTurn = std::numbers::pi_v<float> / 4;
    const float heading = std::atan2(-b, a);
    const float near = std::hypot(a, b);
    const float far = std::sqrt(c * c + d * d + near * near);
    // A plane without extent has no ratio; the light is then at its single point.
    const float ratio = near > 0 ? far / near * std::numbers::sqrt2_v<float> * 0.5f : 1.0f;
    const float pitch = 2 * (std::asin(std::clamp(ratio, 0.0f, 1.0f)) - kQuarterTurn);
    const float reach = near * std::cos(pitch);
    const QelVector3 position = {reach * std::cos(heading), -reach * std::sin(heading),
                                 near * std::sin(pitch)};

    const float aim = pitch / 2 + kQuarterTurn;
    const float length = std::sin(aim) != 0 ? position.z / std::sin(aim) : 0;
    const QelVector3 way = {std::cos(heading) * std::cos(aim), -std::sin(heading) * std::cos(aim),
                            std::sin(aim)};
    return {position, position - length * way};
}

void QelSpotLightFitToBox(QelLight* light, const QelBoundingBox9* box) {
    if (!box) return;
    if (!QEL_ASSERT(light->type == kQelLightSpot,
                    "This function should only be called on QelSpotlights"))
        return;

    const QelVector3 centre = Centre(*box);
    const bool isFlat = box->xMin == box->xMax || box->yMin == box->yMax || box->zMin == box->zMax;
    if (box->xMin == box->xMax) {
        const float e = box->zCentre - box->zMin;
        const auto [p, t] = QelSpotLightPlacementOverPlane(0, 0.8f * e, 0.4f * e, 0);
        PlaceLight(light, centre + QelVector3{p.z, p.y, p.x}, centre + QelVector3{t.z, t.y, t.x});
    } else if (box->yMin == box->yMax) {
        const float e = box->xCentre - box->xMin;
        const auto [p, t] = QelSpotLightPlacementOverPlane(0, 0.8f * e, 0.4f * e, 0);
        PlaceLight(light, centre + QelVector3{p.x, p.z, p.y}, centre + QelVector3{t.x, t.z, t.y});
    } else if (isFlat) {
        const float e = box->xMax - box->xMin;
        const auto [p, t] =
            QelSpotLightPlacementOverPlane(0.25f * e, 0.25f * e, -0.125f * e, 0.125f * e);
        PlaceLight(light, centre + p, centre + t);
    } else {
        PlaceLight(light, {1, 1, 1}, {0, 0, 0});
    }
    if (isFlat) {
        light->falloff = 90.0f;
        light->hotspot = 2.0f;
    }
    light->spotExponentOn = 1;
    light->spotExponent = kSpotExponent;
}

std::optional<QelVector3> QelPointLightPositionForFlatBox(const QelBoundingBox9& box) {
    const QelVector3 extent = Extent(box);
    const auto isFlat = [](float length) { return std::fabs(length) < 1e-12f; };
    if (isFlat(extent.x)) return QelVector3{box.xMin + extent.z / 4, box.yCentre, box.zCentre};
    if (isFlat(extent.y)) return QelVector3{box.xCentre, box.yMin + extent.x / 4, box.zCentre};
    // Halfway to the origin, unlike the other two: existing scenes rely on this lighting.
    if (isFlat(extent.z))
        return QelVector3{box.xCentre / 2, box.yCentre / 2, box.zMin + extent.x / 4};
    return std::nullopt;
}

void QelLightPlaceOnBoundingSphere(QelLight* light, const QelVector3& direction,
                                   const QelVector3& scale, const QelBoundingBox9& box) {
    const float length = Length(direction);
    if (length * length <= 1e-20f) return;
    const float radius = Length(Extent(box) * scale) / 2;
    PlaceLight(light, Centre(box) + direction * (radius / length), Centre(box));
}

void QelLightPlaceBetweenEyeAndBox(QelLight* light, const QelPositionRecord& eye,
                                   const QelBoundingBox9& offsetBox, const QelBoundingBox9& box) {
    if (light->type == kQelLightImageBased || CountFlatAxes(box) > 0) return;

    const QelVector3 eyePoint = TranslationOf(ToMatrix(eye));
    const QelVector3 target = Centre(box) - Centre(offsetBox);
    const QelVector3 toBox = target - eyePoint;
    const float distance = Length(toBox);
    const float radius = Length(Extent(box)) / 2;
    float share = (distance - radius) / distance * 0.5f;
    if (light->type == kQelLightInfinite) {
        share = radius >= distance / 2 ? 0.9f : 0.5f;
    } else if (share < 0) {
        share = 0.5f;
    }
    PlaceLight(light, eyePoint + toBox * share, target);
}

float QelSpotExponentFromSlider(float slider) {
    const float x = slider + 100.0f;
    return std::pow(x / 200.0f * 1.5f + 0.25f, x * 0.02f + 1.0f);
}

float QelSpotLightHotspotFromExponent(float exponent) {
    // The exponents for the sliders -100, -99, ..., 100, in ascending order.
    static const auto exponents = [] {
        std::array<float, 201> table;
        for (size_t i = 0; i < table.size(); ++i)
            table[i] = QelSpotExponentFromSlider(float(i) - 100.0f);
        return table;
    }();
    if (exponent >= exponents.back()) return 100.0f;
    const auto above = std::lower_bound(exponents.begin(), exponents.end(), exponent);
    if (above == exponents.begin()) return -100.0f;
    return float(above - exponents.begin()) - 100.5f + 0.05f;
}
