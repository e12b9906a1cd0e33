// A light as the surface programs see it.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "gl/errors/QelGLNoObject.h"
#include "math/matrix/QelSSEMatrix.h"
#include "records/QelLight.h"

// Where a light's shadow maps lie. All maps share one texture, the atlas. A point light has a map
// for each face of a cube, in the order -z, +z, -x, +x, +y, -y; the others have the first alone.
struct QelGLLightShadowMap {
    struct Face {
        QelSSEMatrix worldToMap = {}; // to clip space
        QelSSEMatrix mapToWorld = {};
        QelSSEMatrix mapToAtlas = {}; // from the unit square to texture coordinates
        float4 bounds =
            float4(0.0f); // in the atlas, half a texel inside: min u, min v, max u, max v
    };

    uint32_t atlas = kQelGLNoObject; // none: the light throws no shadows
    // What see-through things let pass, in maps at the same places. None: all is solid.
    uint32_t tintAtlas = kQelGLNoObject;
    uint32_t firstTintAtlas = kQelGLNoObject; // of the first of them, where the light comes from
    float tileFraction = 0;                   // a map's part of the atlas's width
    float shownWidth = 0; // of what an infinite light's map shows, in scene units
    std::array<Face, 6> faces;
    float nearDistance = 0; // depth range of a cube's faces
    float farDistance = 0;
    uint32_t width = 0; // of the atlas
    uint32_t height = 0;
    uint32_t quality = 0; // 1 to 5
    uint32_t mapCount = 0;
};

struct QelGLCachedLight {
    QelLight light = {};
    double timestamp = 0;           // of its node in the display list
    float4 position = {0, 0, 0, 1}; // w = 0: the direction towards an infinite light
    float4 target = {0, 0, 0, 1};   // of a spot light
    float4 color = {0, 0, 0, 1};    // times the intensity; black while the light is off
    float4 cone = float4(0.0f);     // cosines of half the outer and half the inner angle, cotangent
                                    // and radians of half the outer
    float4 attenuation = float4(0.0f); // on, start, end, exponent of the cone's edge or 0
    QelVector3 ambient = {0, 0, 0};
    float sceneDiagonal = 0;
    float effect = 0;     // how much it matters where there is no room for all lights
    bool isOfSky = false; // a part of the surroundings' light, for its shadows alone
    QelGLLightShadowMap shadowMap;
};

// Everything but the timestamp and what the scene adds: the ambient light, its size, the effect and
// the shadow map.
QelGLCachedLight QelCacheLight(const QelLight& light);

// The first shadow map that there is, which also tells about the atlas. Null without shadows.
const QelGLLightShadowMap* QelFindShadowMap(std::span<const QelGLCachedLight> lights);

bool QelLightCastsShadows(const QelLight& light);
