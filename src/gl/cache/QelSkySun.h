// An environment lights the scene from all sides, which no shadow map can show. So its brightest
// side counts as one very wide light, whose soft shadows darken the light of the environment.
#pragma once

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelLight.h"
#include "scene/lights/QelHarmonics.h"

struct QelSkySun {
    float4 towards = {0, -1, 0, 0}; // as the harmonics have their directions
    QelVector3 color = {0, 0, 0};   // for an intensity of 1
};

// Where no side is brighter than the others, it stands above.
QelSkySun QelFindSkySun(const QelHarmonics& irradiance);

// The sun as an infinite light in the scene. `sky` is the image-based one.
QelLight QelMakeSunLight(const QelSkySun& sun, const QelLight& sky);
