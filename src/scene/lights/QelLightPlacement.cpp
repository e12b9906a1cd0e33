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

QelVector3 CentreOf(const QelBoundingBox9& box) { return {box.xCentre, box.yCentre, box.zCentre}; }

QelVector3 Sum(const QelVector3& a, const QelVector3& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}

void PlaceLight(QelLight* light, const QelVector3& position, const QelVector3& target) {
    QelLightSetPositionAndTarget(light, &position, &target);
}

} // namespace

void QelSpotLightPlacementOverPlane(QelVector3* position, QelVector3* target, float a, float b,
                                    float c, float d) {
    constexpr float kQuarterTurn = std::numbers::pi_v<float> / 4;
    const float heading = std::atan2(-b, a);
    const float near = std::hypot(a, b);
    const float far = std::sqrt(c * c + d * d + near * near);
    // A plane without extent has no ratio; the light then stands in its one point.
    const float ratio = near > 0 ? far / near * std::numbers::sqrt2_v<float> * 0.5f : 1.0f;
    const float pitch = 2 * (std::asin(std::clamp(ratio, 0.0f, 1.0f)) - kQuarterTurn);
    const float reach = near * std::cos(pitch);
    *position = {reach * std::cos(heading), -reach * std::sin(heading), near * std::sin(pitch)};

    const float aim = pitch / 2 + kQuarterTurn;
    const float length = std::sin(aim) != 0 ? position->z / std::sin(aim) : 0;
    *target = {position->x - length * std::cos(heading) * std::cos(aim),
               position->y + length * std::sin(heading) * std::cos(aim),
               position->z - length * std::sin(aim)};
}

void QelSpotLightFitToBox(QelLight* light, const QelBoundingBox9* box) {
    if (!box) return;
    if (light->type != kQelLightSpot) {
        QEL_ASSERT(false, "This function should only be called on QelSpotlights");
        return;
    }

    QelVector3 p, t;
    const QelVector3 centre = CentreOf(*box);
    const bool isFlat = box->xMin == box->xMax || box->yMin == box->yMax || box->zMin == box->zMax;
    if (box->xMin == box->xMax) {
        const float e = box->zCentre - box->zMin;
        QelSpotLightPlacementOverPlane(&p, &t, 0, 0.8f * e, 0.4f * e, 0);
        PlaceLight(light, Sum(centre, {p.z, p.y, p.x}), Sum(centre, {t.z, t.y, t.x}));
    } else if (box->yMin == box->yMax) {
        const float e = box->xCentre - box->xMin;
        QelSpotLightPlacementOverPlane(&p, &t, 0, 0.8f * e, 0.4f * e, 0);
        PlaceLight(light, Sum(centre, {p.x, p.z, p.y}), Sum(centre, {t.x, t.z, t.y}));
    } else if (isFlat) {
        const float e = box->xMax - box->xMin;
        QelSpotLightPlacementOverPlane(&p, &t, 0.25f * e, 0.25f * e, -0.125f * e, 0.125f * e);
        PlaceLight(light, Sum(centre, p), Sum(centre, t));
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

bool QelPointLightPositionForFlatBox(QelVector3* position, const QelBoundingBox9& box) {
    const QelVector3 extent = QelBoundingBox9Extent(box);
    const auto isFlat = [](float length) { return std::fabs(length) < 1e-12f; };
    if (isFlat(extent.x)) {
        *position = {box.xMin + extent.z / 4, box.yCentre, box.zCentre};
    } else if (isFlat(extent.y)) {
        *position = {box.xCentre, box.yMin + extent.x / 4, box.zCentre};
    } else if (isFlat(extent.z)) {
        // Halfway to the origin, unlike the other two: scenes are lit this way.
        *position = {box.xCentre / 2, box.yCentre / 2, box.zMin + extent.x / 4};
    } else {
        return false;
    }
    return true;
}

void QelLightPlaceOnBoundingSphere(QelLight* light, float directionX, float directionY,
                                   float directionZ, const QelVector3& scale,
                                   const QelBoundingBox9& box) {
    const QelVector3 direction = {directionX, directionY, directionZ};
    const float length = QelVectorLength(direction);
    if (length * length <= 1e-20f) return;

    const QelVector3 extent = QelBoundingBox9Extent(box);
    const float radius =
        QelVectorLength({extent.x * scale.x, extent.y * scale.y, extent.z * scale.z}) / 2;
    QelVector3 position;
    QelVectorWeightedSum(CentreOf(box), direction, &position, 1, radius / length);
    PlaceLight(light, position, CentreOf(box));
}

void QelLightPlaceBetweenEyeAndBox(QelLight* light, const QelPositionRecord& eye,
                                   const QelBoundingBox9& offsetBox, const QelBoundingBox9& box) {
    if (light->type == kQelLightImageBased || QelBoundingBoxCountFlatAxes(box) > 0) return;

    QelMatrix camera;
    QelVector3 eyePoint, ahead, target, toBox, position;
    QelPositionToMatrix(eye, &camera);
    QelMatrixGetEyeAndTarget(camera, &eyePoint, &ahead);
    QelVectorSubtract(CentreOf(box), CentreOf(offsetBox), &target);
    QelVectorSubtract(target, eyePoint, &toBox);

    const float distance = QelVectorLength(toBox);
    const float radius = QelVectorLength(QelBoundingBox9Extent(box)) / 2;
    float share = (distance - radius) / distance * 0.5f;
    if (light->type == kQelLightInfinite) {
        share = radius >= distance / 2 ? 0.9f : 0.5f;
    } else if (share < 0) {
        share = 0.5f;
    }
    QelVectorWeightedSum(eyePoint, toBox, &position, 1, share);
    PlaceLight(light, position, target);
}

float QelSpotExponentFromSlider(float slider) {
    const float x = slider + 100.0f;
    return std::pow(x / 200.0f * 1.5f + 0.25f, x * 0.02f + 1.0f);
}

float QelSpotLightHotspotFromExponent(float exponent) {
    // The exponents of the sliders -100, -99, ..., 100. They rise.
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
