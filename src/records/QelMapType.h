// The texture map slots of a material. A slot's name is also what shaders and logs call it.
#pragma once

#include <cstdint>

constexpr int kMax3DMapTypes = 32;

enum QelMapType : uint32_t {
    QelDiffuseMap = 0,
    QelSphereEnvironmentMap = 1,
    QelBumpMap = 2,
    QelSpecularColorMap = 3,
    QelOpacityMap = 4,
    QelSpecularExponentMap = 5,
    QelSelfIlluminationMap = 6,
    QelReflectivityMap = 7,
    QelNormalMap = 8,
    QelImageBasedLightingMap = 9, // used by the ground plane's material only
    QelRoughnessMap = 10,
    QelUnknownMap1 = 11, // the first of 21 custom slots
};

inline constexpr char kQelMapTypeNames[kMax3DMapTypes][64] = {
    "QelDiffuseMap",
    "QelSphereEnvironmentMap",
    "QelBumpMap",
    "QelSpecularColorMap",
    "QelOpacityMap",
    "QelSpecularExponentMap",
    "QelSelfIlluminationMap",
    "QelReflectivityMap",
    "QelNormalMap",
    "QelImageBasedLightingMap",
    "QelRoughnessMap",
    "QelUnknownMap1",
    "QelUnknownMap2",
    "QelUnknownMap3",
    "QelUnknownMap4",
    "QelUnknownMap5",
    "QelUnknownMap6",
    "QelUnknownMap7",
    "QelUnknownMap8",
    "QelUnknownMap9",
    "QelUnknownMap10",
    "QelUnknownMap11",
    "QelUnknownMap12",
    "QelUnknownMap13",
    "QelUnknownMap14",
    "QelUnknownMap15",
    "QelUnknownMap16",
    "QelUnknownMap17",
    "QelUnknownMap18",
    "QelUnknownMap19",
    "QelUnknownMap20",
    "QelUnknownMap21",
};
