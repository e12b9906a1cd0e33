/*
 * Checks how lights are made, placed, named and turned into transforms, and how the spot exponent
 * maps to its slider. NewLight makes most of the lights here, and the tests then read back the
 * position, target or transform that the light functions derived. The list test puts HostMemory's
 * hooks in place first, so that it can make an allocation fail and count what is left at the end.
 */
#include <gtest/gtest.h>

#include <memory>

#include "HostMemory.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/lights/QelLightPlacement.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelRecordList.h"
#include "tests/base/LogCapture.h"

namespace {

using LightPtr = QelMemoryPtr<QelLight>;

// The type has to be set before the placing call, because the transform worked out there depends
// on it.
LightPtr NewLight(QelLightType type, const QelVector3& position, const QelVector3& target) {
    LightPtr light(QelCreateLight());
    light->type = type;
    QelLightSetPositionAndTarget(light.get(), &position, &target);
    return light;
}

void ExpectNear(const QelVector3& a, const QelVector3& b, float tolerance = 1e-4f) {
    EXPECT_LT(Length(a - b), tolerance) << a.x << ", " << a.y << ", " << a.z;
}

TEST(Light, LooksDownItsNegativeZAxis) {
    const LightPtr light = NewLight(kQelLightSpot, {0, 0, 10}, {0, 0, 0});
    const auto [position, target] = QelLightGetWorldPositionAndTarget(*light);
    EXPECT_FLOAT_EQ(position.z, 10);
    // Over the distance of 10 units, 0.18 % is 0.018, which just fits the tolerance.
    EXPECT_NEAR(target.z, 0, 0.02f); // the fast normalisation is up to 0.18 % off
    EXPECT_FALSE(IsMirroring(light->transform));
}

TEST(Light, TransformFollowsTheType) {
    const QelVector3 position = {1, 2, 3}, target = {5, 5, 5};
    for (QelLightType type : {kQelLightNew, kQelLightImageBased})
        EXPECT_TRUE(IsIdentity(NewLight(type, position, target)->transform));
    const LightPtr point = NewLight(kQelLightPoint, position, target);
    // A point light has no direction, so its transform holds just the position. Elements 12 to 14
    // are the translation, and 13 is y.
    EXPECT_TRUE(IsIdentity(WithoutTranslation(point->transform)));
    EXPECT_EQ(point->transform[13], 2);
}

TEST(Light, ImageBasedLightHasAnglesForAPosition) {
    const LightPtr light(QelCreateImageBasedLight(kQelYUp, {1, 1, 1}, false, 1));
    EXPECT_STREQ(light->name, "Image Based Light 1");
    const QelLight placed = QelLightCopyWithWorldPosition(*light);
    // For this type the position holds degrees instead of a place; a quarter turn either way
    // passes.
    EXPECT_NEAR(std::fabs(placed.position.x), 90, 1e-3f);
    ExpectNear(placed.target, {1, 1, 1});
}

TEST(Light, StaysFiniteWhateverTheHostWrites) {
    const LightPtr light = NewLight(kQelLightPoint, {0, 0, 10}, {0, 0, 0});
    light->intensity = HUGE_VALF;
    light->color = {1, -HUGE_VALF, NAN};
    const QelLight finite = QelLightCopyWithFiniteColor(*light);
    EXPECT_GT(finite.intensity, 1000);
    // A finite intensity alone isn't enough: its product with the colour must stay in range too.
    // The infinite green has to become finite, and the NaN in blue becomes 0.
    EXPECT_LT(finite.intensity * finite.color.x, 1e9f);
    EXPECT_TRUE(std::isfinite(finite.color.y));
    EXPECT_EQ(finite.color.z, 0);
}

TEST(Light, AddedLightsAreNumberedByType) {
    HostMemory memory;
    QelLight* lights = nullptr;
    QelAddInfiniteLight(&lights, {0, 0, -1}, {1, 1, 1}, false, 1, 0);
    QelAddPointLight(&lights, {0, 0, 0}, {1, 1, 1}, false);
    QelAddInfiniteLight(&lights, {0, 0, -1}, {1, 1, 1}, false, 1, 0);
    QelLight* last = QelAddInfiniteLight(&lights, {0, -2, 0}, {1, 0.5f, 1}, true, 0.25f, 3);
    // This is the fourth light in the list but the third infinite one; the point light in between
    // doesn't count.
    EXPECT_STREQ(last->name, "Infinite Light 3");
    EXPECT_EQ(lights->next->next->next, last);
    EXPECT_EQ(last->intensity, 0.25f);
    EXPECT_EQ(last->softness, 3);
    EXPECT_EQ(last->castShadows, 1);
    // The direction is kept as the target with its length of 2, not normalised.
    ExpectNear(last->target, {0, -2, 0});

    // With no allocation left, adding must return null and leave the end of the list as it was.
    memory.FailAfter(0);
    EXPECT_EQ(QelAddSpotLight(&lights, {0, 0, 0}, {1, 1, 1}, false), nullptr);
    EXPECT_EQ(last->next, nullptr);
    QelReleaseRecords(&lights);
    EXPECT_EQ(memory.BlocksOut(), 0u);
}

TEST(Light, ShadowRaysOfInfiniteLightsStartOutsideTheBox) {
    const LightPtr light = NewLight(kQelLightInfinite, {0, 0, 0}, {0, 0, -1});
    const QelBoundingBox9 box = {0, 2, 1, 0, 2, 1, 0, 1, 0.5f}; // diagonal 3
    const float4 reference(1, 1, 0, 1);
    // The origin is moved against the light's direction by 20 box diagonals: 20 * 3 = 60 above the
    // reference point.
    const float4 origin = QelLightShadowRayOrigin(*light, box, reference);
    EXPECT_NEAR(origin.z, 60, 1e-3f);
    EXPECT_EQ(origin.w, 1);
    light->type = kQelLightPoint;
    EXPECT_EQ(QelLightShadowRayOrigin(*light, box, reference).z, 0);
}

TEST(LightPlacement, SpotLightStandsOverAFlatBoxAndAimsAtIt) {
    // One box for each axis that can be flat, around (1, 2, 3).
    const QelBoundingBox9 boxes[] = {
        {1, 1, 1, 0, 4, 2, 1, 5, 3}, {-1, 3, 1, 2, 2, 2, 1, 5, 3}, {-1, 3, 1, 0, 4, 2, 3, 3, 3}};
    for (int flat = 0; flat < 3; ++flat) {
        const LightPtr light = NewLight(kQelLightSpot, {}, {});
        QelSpotLightFitToBox(light.get(), &boxes[flat]);
        const QelVector3 centre = {1, 2, 3};
        // The light has to leave the box along the flat axis, on either side, while its target
        // stays on the centre. A flat box also gets the wide cone of 90 degrees, where the solid
        // one below gets 45.
        EXPECT_GT(std::fabs(light->position[flat] - centre[flat]), 0.1f) << flat;
        EXPECT_NEAR(light->target[flat], centre[flat], 1e-4f) << flat;
        EXPECT_EQ(light->falloff, 90);
        EXPECT_EQ(light->spotExponentOn, 1);
    }

    const LightPtr light = NewLight(kQelLightSpot, {}, {});
    const QelBoundingBox9 solid = {0, 1, 0.5f, 0, 1, 0.5f, 0, 1, 0.5f};
    QelSpotLightFitToBox(light.get(), &solid);
    ExpectNear(light->position, {1, 1, 1});
    EXPECT_EQ(light->falloff, 45);

    // Without any extent there is no direction to normalise, so the light stays at the box itself.
    const QelBoundingBox9 point = {1, 1, 1, 2, 2, 2, 3, 3, 3};
    QelSpotLightFitToBox(light.get(), &point);
    ExpectNear(light->position, {1, 2, 3}); // and not NaN
}

TEST(LightPlacement, PutsLightsAroundABox) {
    const QelBoundingBox9 box = {0, 2, 1, 0, 2, 1, 0, 1, 0.5f};
    const LightPtr light = NewLight(kQelLightPoint, {}, {});
    // The sphere around the box has half the diagonal as its radius, 1.5, and its centre at (1, 1,
    // 0.5). The direction's length of 5 doesn't matter: y becomes 1 + 1.5 = 2.5.
    QelLightPlaceOnBoundingSphere(light.get(), {0, 5, 0}, {1, 1, 1}, box);
    ExpectNear(light->position, {1, 2.5f, 0.5f});
    ExpectNear(light->target, {1, 1, 0.5f});

    const QelPositionRecord eye = {1, 1, 10.5f, 0, 0, 0};
    QelLightPlaceBetweenEyeAndBox(light.get(), eye, {}, box);
    // The eye is 10 from the centre and so 8.5 from the sphere; half of that is 4.25.
    ExpectNear(light->position, {1, 1, 10.5f - 4.25f}); // halfway to the sphere around the box

    const QelBoundingBox9 flat = {0, 2, 1, 0, 2, 1, 1, 1, 1};
    QelLightPlaceBetweenEyeAndBox(light.get(), {}, {}, flat);
    ExpectNear(light->position, {1, 1, 6.25f}); // left alone

    // A box with depth on all axes gives no position. The flat one, at z = 1, gives a point half a
    // unit off its plane.
    EXPECT_FALSE(QelPointLightPositionForFlatBox(box));
    ExpectNear(QelPointLightPositionForFlatBox(flat).value(), {0.5f, 0.5f, 1.5f});
}

TEST(SpotExponent, SliderAndExponentMatch) {
    EXPECT_FLOAT_EQ(QelSpotExponentFromSlider(-100), 0.25f);
    EXPECT_FLOAT_EQ(QelSpotExponentFromSlider(0), 1);
    EXPECT_NEAR(QelSpotExponentFromSlider(100), 16.41f, 0.01f);
    // The ends of the slider stand for exponents of 0.25 and about 16.41. Exponents beyond them
    // are clamped, and NaN goes to the lower end.
    EXPECT_EQ(QelSpotLightHotspotFromExponent(0.1f), -100);
    EXPECT_EQ(QelSpotLightHotspotFromExponent(20), 100);
    EXPECT_EQ(QelSpotLightHotspotFromExponent(NAN), -100);
    const float between = (QelSpotExponentFromSlider(-100) + QelSpotExponentFromSlider(-99)) / 2;
    // An exponent between two slider steps gives a fraction, so the slider value isn't rounded to
    // whole steps.
    EXPECT_FLOAT_EQ(QelSpotLightHotspotFromExponent(between), -99.45f);
    EXPECT_NEAR(QelSpotLightHotspotFromExponent(QelSpotExponentFromSlider(42)), 42, 0.5f);
}

} // namespace
