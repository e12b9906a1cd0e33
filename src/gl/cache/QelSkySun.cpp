#include "gl/cache/QelSkySun.h"

#include <algorithm>

#include "math/QelSSEVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/views/QelViewMatrices.h"
#include "scene/lights/QelLights.h"

namespace {

constexpr float kSunsShare = 0.6f; // of the light that falls on what faces it

float Irradiance(const QelMatrix& harmonics, const float4& normal) {
    const float4 n(normal.x, normal.y, normal.z, 1);
    return Dot4(n, QelSSEMatrix(harmonics) * n);
}

} // namespace

QelSkySun QelFindSkySun(const QelHarmonics& irradiance) {
    constexpr float kLeastUp = 0.1f; // the zenith of the image lies at -y
    float4 brightest = {0, 0, 0, 0};
    float all = 0;
    for (const QelMatrix* color : {&irradiance.red, &irradiance.green, &irradiance.blue}) {
        brightest = brightest + float4(color->m[12], color->m[13], color->m[14], 0);
        all += color->m[15];
    }
    QelSkySun sun;
    if (!(all > 0)) return sun;
    sun.towards = Normalized(brightest + float4(0, -kLeastUp * all, 0, 0));
    const auto share = [&](const QelMatrix& color) {
        return std::max(Irradiance(color, sun.towards), 0.0f) * kSunsShare;
    };
    sun.color = {share(irradiance.red), share(irradiance.green), share(irradiance.blue)};
    return sun;
}

QelLight QelMakeSunLight(const QelSkySun& sun, const QelLight& sky) {
    constexpr float kSoftness = 18; // a third of the way down from the zenith
    QelLight light = sky;
    light.next = nullptr;
    light.extension = nullptr;
    light.type = kQelLightInfinite;
    light.castShadows = 0; // it doesn't move with the camera
    light.color = sun.color;
    light.softness = kSoftness;
    const QelSSEMatrix toImage =
        QelComputeReflectionTextureMatrix(QelSSEMatrix::Identity(), sky.transform);
    // It only turns, so its rows are the columns of the way back.
    const QelVector3 target = {0, 0, 0};
    const QelVector3 towards = {Dot3(toImage.columns[0], sun.towards),
                                Dot3(toImage.columns[1], sun.towards),
                                Dot3(toImage.columns[2], sun.towards)};
    QelLightSetPositionAndTarget(&light, &towards, &target);
    return light;
}
