#include "gl/surface/QelLightEffect.h"

#include <gtest/gtest.h>

#include "tests/gl/surface/SurfaceStudio.h"

// Each light matters more than the next.
TEST(LightEffect, CountsWhatArrives) {
    const QelVector3 middle = {0, 0, 0}, above = {0, 5, 0}, far = {0, 90, 0};
    const auto fades = [](QelLight& light) {
        light.attenuationOn = 1;
        light.attenuationInner = 4;
        light.attenuationOuter = 8;
    };
    const struct {
        const char* name;
        QelGLCachedLight light;
    } lights[] = {
        {"sun", MakeLight(kQelLightInfinite, above, middle, [](QelLight& l) { l.isOn = 1; })},
        {"without shadows",
         MakeLight(kQelLightInfinite, above, middle, [](QelLight& l) { l.isOn = 0; })},
        {"lamp that fades", MakeLight(kQelLightPoint, above, middle, fades)},
        {"narrow spot", MakeLight(kQelLightSpot, above, middle,
                                  [](QelLight& l) { l.falloff = 4, l.hotspot = 2; })},
        {"bright, but too far away",
         MakeLight(kQelLightPoint, far, middle, [&](QelLight& l) { fades(l), l.intensity = 9; })},
        {"off", MakeLight(kQelLightInfinite, above, middle, [](QelLight& l) { l.specularOn = 0; })},
    };
    constexpr QelBoundingBox9 kBox = {-1, 1, 0, -1, 1, 0, -1, 1, 0};
    for (size_t i = 1; i < std::size(lights); ++i)
        EXPECT_GT(QelGetLightEffect(lights[i - 1].light, kBox),
                  QelGetLightEffect(lights[i].light, kBox))
            << lights[i].name;
}
