// Where point, spot and directional lights send their light.
#include <gtest/gtest.h>

#include "../ExpectNear.h"
#include "../shading/ShadingParts.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/lighting/PhongBRDF.h"
#include "zyn/lights/BounceLight.h"
#include "zyn/lights/DirectionalLight.h"
#include "zyn/lights/PointLight.h"
#include "zyn/lights/SpotLight.h"

namespace {

using namespace ZYN;

const float4 kUp(0, 0, 1, 0);

// A point of a floor, seen from above.
class PlacedLights : public testing::Test {
protected:
    // The same normal is given twice, so the point has no second normal that disagrees with the
    // first. A place has w = 1 and a direction, such as kUp, has w = 0.
    ShadingPoint pointAt(float x, float y, const float4& normal = kUp) {
        return {{x, y, 0, 1}, normal, normal, kUp, mRay, mHit, mContext};
    }

    // The mean over the light's samples, as a matt white floor returns it.
    float4 lightAt(const Light& light, float x, float y) {
        PhongBRDF brdf;
        // Without the highlight only the diffuse part is left, which can be worked out by hand
        // from the light's colour and the angle at which it falls in.
        brdf.mSpecular = float4(0.0f);
        float4 sum(0.0f);
        ShadowOrigin origin;
        // addContribution adds to the sum instead of replacing it, so the total has to be divided
        // by the number of rounds afterwards. A soft light may answer differently each time, which
        // is why one round isn't enough.
        for (int i = 0; i < kSamples; ++i)
            light.addContribution(pointAt(x, y), &origin, brdf, {}, &sum);
        return sum * (1.0f / kSamples);
    }

    static constexpr int kSamples = 64;
    const Ray mRay;
    const HitAttributes mHit;
    RenderContext mContext;
};

TEST_F(PlacedLights, HaveTheirParametersInOrder) {
    const struct {
        const char* mType;
        int32_t mnKind;
        std::vector<const char*> mParameters;
    } cases[] = {
        {"PointLight",
         LIGHT_POINT,
         {"Casts Shadows", "Transparent Shadows", "Radius", "Samples", "Position", "Intensity",
          "Color", "Attenuation"}},
        {"SpotLight",
         LIGHT_SPOT,
         {"Casts Shadows", "Transparent Shadows", "Radius", "Samples", "Position", "Direction",
          "Intensity", "Color", "Attenuation", "Falloff"}},
        {"DirectionalLight",
         LIGHT_DIRECTIONAL,
         {"Casts Shadows", "Transparent Shadows", "Radius", "Samples", "Direction", "Intensity",
          "Color"}},
        {"BounceLight",
         LIGHT_BOUNCE,
         {"Casts Shadows", "Transparent Shadows", "Evaluate Highlights", "Samples", "Color"}},
        {"MeshLight",
         LIGHT_MESH,
         {"Casts Shadows", "Transparent Shadows", "Evaluate Highlights", "Evaluate Diffuse",
          "Use Gather", "Use Virtual Lights", "Radius", "Samples", "Position", "Intensity"}},
    };
    // A parameter's place in the list is also its index, so moving one in a light's table changes
    // what an index means to callers.
    for (const auto& test : cases) {
        const Ref<ILight> light(ObjectFactory().create(test.mType));
        ASSERT_TRUE(light) << test.mType;
        EXPECT_EQ(light->getLightKind(), test.mnKind);
        // This has to stop the test: the loop below counts up to the light's own number of
        // parameters and would read past the end of the expected list if the light had more.
        ASSERT_EQ(light->getParameterCount(), int(test.mParameters.size())) << test.mType;
        for (int i = 0; i < light->getParameterCount(); ++i)
            EXPECT_EQ(light->findParameter(test.mParameters[i]), i) << test.mType;
        // A sample count below one is raised to one.
        light->setSamples(0);
        EXPECT_EQ(light->getSamples(), 1);
    }
}

TEST_F(PlacedLights, SoftLampsAreDisksThatFaceThePoint) {
    PointLight light;
    light.setPosition(0, 0, 5);
    light.setRadius(1);
    // The square of u and v is laid over the disk with its centre at (0.5, 0.5). Here u runs along
    // y and v against x: u = 1 gives y = 1 and v = 1 gives x = -1. All places keep z = 5, since
    // the disk is perpendicular to the way from the point to the lamp.
    const struct {
        float u, v;
        float4 mPlace;
    } cases[] = {{1, 0.5f, {0, 1, 5, 1}},
                 {0.5f, 1, {-1, 0, 5, 1}},
                 {0, 0.5f, {0, -1, 5, 1}},
                 {0.5f, 0.5f, {0, 0, 5, 1}}};
    for (const auto& test : cases) {
        const LightSample sample = light.illuminate(test.u, test.v, pointAt(0, 0), 0);
        // Going from the point along the sample's direction for the sample's distance has to end
        // on the disk, which checks both values at once.
        ExpectNear(float4(0, 0, 0, 1) + sample.mDirection * sample.mfDistance, test.mPlace);
    }
    light.setRadius(0); // at the surface itself there is no light, and no NaN
    light.setPosition(0, 0, 0);
    ExpectNear(light.illuminate(0, 0, pointAt(0, 0), 0).mDirection, float4(0.0f));
    ExpectNear(lightAt(light, 0, 0), float4(0.0f));
}

TEST_F(PlacedLights, LampsLightWhatFacesThem) {
    PointLight light;
    light.setParameter("Position", 3.0f, 0.0f, 4.0f);
    light.setParameter("Intensity", 2.0f);
    // The lamp is 5 away, as 3 and 4 are the short sides of the triangle, and stands at a cosine
    // of 4 / 5. Intensity 2 times 0.8 is 1.6: without attenuation the distance takes nothing away.
    ExpectNear(lightAt(light, 0, 0), {1.6f, 1.6f, 1.6f, 1.6f}, 0.01f);
    EXPECT_TRUE(light.isCulled(pointAt(0, 0, -kUp)));
    // The lamp's middle is now half a unit below the floor, so a lamp without size can't reach any
    // point of it.
    light.setPosition(0, 0, -0.5f);
    EXPECT_TRUE(light.isCulled(pointAt(3, 0)));
    light.setRadius(1); // part of the disk rises above the floor
    EXPECT_FALSE(light.isCulled(pointAt(3, 0)));
    light.setColor(0, 0, 0);
    light.setParameter("Intensity", 0.0f);
    EXPECT_TRUE(light.isCulled(pointAt(3, 0)));
}

TEST_F(PlacedLights, LampsFadeBetweenTwoDistances) {
    PointLight light;
    light.setParameter("Attenuation", 1.0f, 2.0f, 4.0f, 0.0f);
    // The fade from 2 to 4 is a smooth step. At 2.5 a quarter of the way is done: 3 * 0.0625 - 2 *
    // 0.015625 = 0.15625, and 1 - 0.15625 = 0.84375. Before the range the factor is 1, behind it
    // 0.
    for (const auto& [distance, factor] :
         {std::pair{2.0f, 1.0f}, {2.5f, 0.84375f}, {3.0f, 0.5f}, {4.0f, 0.0f}, {9.0f, 0.0f}})
        ExpectNear(light.getAttenuation({}, {}, distance), float4(factor));
    // These coefficients leave the light undimmed even at a distance of 9; only a distance range
    // makes it fade, and the range (0, 0) ends the fading again.
    light.setAttenuationCoefficients(1, 2, 3);
    ExpectNear(light.getAttenuation({}, {}, 9), float4(1.0f));
    light.setDistanceRange(2, 4);
    ExpectNear(light.getAttenuation({}, {}, 3), float4(0.5f));
    light.setDistanceRange(0, 0);
    ExpectNear(light.getAttenuation({}, {}, 9), float4(1.0f));
}

TEST_F(PlacedLights, SpotsFadeTowardsTheirCone) {
    SpotLight light;
    light.setPosition(0, 0, 1);
    light.setDirection(0, 0, -1);
    // The lamp hangs 1 above the floor and shines straight down, so the point at x = tan(angle) is
    // seen at just that angle from the axis. A culled point gives -1, which keeps it apart from a
    // point that is kept but gets a factor of 0.
    const auto factorAt = [&](float degrees) {
        const float x = std::tan(degrees * static_cast<float>(M_PI) / 180);
        const ShadingPoint point = pointAt(x, 0);
        return light.isCulled(point) ? -1 : float4(light.getAttenuation(point.mPosition, {}, 1)).x;
    };
    // The fade is even in the cosine, not in the angle: its middle is at a cosine of 0.93, about
    // 21.6 degrees. At 16 degrees the cosine is 0.961 and the light is full, at 26 degrees it is
    // 0.899 and the point is culled.
    const float middle = std::acos(0.93f) * 180 / static_cast<float>(M_PI);
    for (const auto& [degrees, factor] :
         {std::pair{0.0f, 1.0f}, {16.0f, 1.0f}, {middle, 0.5f}, {26.0f, -1.0f}})
        EXPECT_NEAR(factorAt(degrees), factor, 1e-4f) << degrees;

    light.setConeAngles(90, 60, 1);
    // The angles are those of the whole cone, so the stored cosines belong to their halves, 45 and
    // 30 degrees.
    ExpectNear(light.getFalloff(), {std::sqrt(0.5f), std::sqrt(0.75f), 1, std::sqrt(0.5f)});
    // The light was told to shine down but gives back the opposite direction, the one that leads
    // towards the light.
    ExpectNear(light.getDirection(), kUp);
    ExpectNear(light.getPosition(), {0, 0, 1, 1});
    // With an exponent of 1 the factor is the cosine of twice the angle, so it falls to 0 at the
    // cone's edge of 45 degrees. The inner angle plays no part: 20 degrees lies within it and
    // still gets only cos(40) = 0.766.
    for (float degrees : {0.0f, 20.0f, 44.0f})
        EXPECT_NEAR(factorAt(degrees), std::cos(degrees * static_cast<float>(M_PI) / 90), 1e-3f);
    light.setConeAngles(90, 60, 2);
    // At 0.02 degrees the cosine is only 6e-8 below 1, about one step of a float, so a computed
    // cosine may come out above 1.
    for (int i = -20; i <= 20; ++i) // rounding must not darken the axis
        EXPECT_NEAR(factorAt(1e-3f * static_cast<float>(i)), 1, 1e-3f);

    light.setConeAngles(170, 60, 1); // wider than the falloff reaches
    // Half of 170 is 85 degrees, so these points aren't culled, yet twice their angle is beyond 90
    // and its cosine negative. The factor has to stop at 0, or the lamp would take light away.
    for (float degrees : {46.0f, 60.0f, 84.0f})
        EXPECT_EQ(factorAt(degrees), 0) << degrees;

    light.setConeAngles(200, 180, 1.5f); // such a cone has no falloff with an exponent
    EXPECT_EQ(factorAt(10), 0);
    light.setConeAngles(90, 60, 0);
    light.setDirection(0, 0, 0); // shines down
    EXPECT_EQ(factorAt(0), 1);
}

TEST_F(PlacedLights, TheSunsRadiusIsAnAngle) {
    DirectionalLight light;
    light.setDirection(0, 0, -3);
    EXPECT_FALSE(light.isCulled(pointAt(0, 0)));
    // A surface seen exactly edge on counts as dark.
    EXPECT_TRUE(light.isCulled(pointAt(0, 0, {1, 0, 0, 0})));
    ExpectNear(light.illuminate(0.3f, 0.7f, pointAt(0, 0), 0).mDirection, kUp);

    // Each unit of radius opens the sun by 45 degrees: 1 reaches a cosine of sqrt(0.5), 2 reaches
    // 0 and 4 covers the whole sphere, where larger values are held. A negative radius is stored
    // as it is but spreads nothing.
    const struct {
        float mfRadius, mfStored, mfLowest; // cosine of the directions that are farthest away
    } cases[] = {{1, 1, std::sqrt(0.5f)}, {2, 2, 0}, {5, 4, -1}, {-1, 0, 1}};
    for (const auto& test : cases) {
        light.setRadius(test.mfRadius);
        EXPECT_EQ(light.getRadius(), test.mfStored);
        // v = 1 picks the rim of the sun, and u only turns around its middle, so z doesn't depend
        // on u.
        EXPECT_NEAR(light.illuminate(0.3f, 1, pointAt(0, 0), 0).mDirection.z, test.mfLowest, 1e-5f);
    }
    // A negative radius narrows the side that is lit.
    EXPECT_TRUE(light.isCulled(pointAt(0, 0, {std::sqrt(0.75f), 0, 0.5f, 0})));
}

TEST_F(PlacedLights, BounceLightsOnlyAnswerQuestions) {
    BounceLight light;
    ExpectNear(lightAt(light, 0, 0), float4(0.0f));
    LightSample sample;
    // Without a background there is nothing to find in any direction, and the return value says
    // so.
    EXPECT_FALSE(light.sampleHemisphere(0.5f, 0.5f, pointAt(0, 0), &sample));
    ExpectNear(sample.mColor, float4(0.0f));

    light.setBackground(Ref<IBackgroundShader>(ObjectFactory().create("ConstantColorBackground")));
    EXPECT_TRUE(light.sampleHemisphere(0.25f, 1, pointAt(0, 0), &sample));
    // v = 1 is the end of the range that lies along the normal.
    EXPECT_NEAR(sample.mDirection.z, 0.9999f, 1e-6f);
    EXPECT_NEAR(sample.mColor.x, 0.7f * M_PI_2, 1e-5f);
}

} // namespace
