// The inputs of a surface program, as plain values.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "gl/errors/QelGLNoObject.h"
#include "math/matrix/QelSSEMatrix.h"
#include "records/QelMapType.h"
#include "records/QelTypes.h"

struct QelMaterial;

// Where the mesh is, and how it is seen.
struct QelSurfaceTransforms {
    QelSSEMatrix modelView = QelSSEMatrix::Identity();
    QelSSEMatrix projection = QelSSEMatrix::Identity();
    bool flipNormals = false; // the transform turns the mesh inside out
};

struct QelSurfaceView {
    QelSSEMatrix worldToEye = QelSSEMatrix::Identity();
    QelSSEMatrix worldToUnitBox = QelSSEMatrix::Identity(); // of the scene's box; places noise
    QelSSEMatrix worldToUV = QelSSEMatrix::Identity();      // of the ground plane
    float4 clipPlane = float4(0.0f); // in eye space; keeps what lies in front. Zero: everything
    float4 mirrorPlane = float4(0.0f);
    float sceneDiagonal = 1;
    bool flatShading = false;
    bool strokes = false; // lines or dots, which have the slope of what they lie on
    bool orthographic = false;
    bool multipliesByAlpha = false; // colours are, for blending
};

// What the host's settings make of every material.
struct QelMaterialLook {
    QelVector3 ambientLight = {0, 0, 0};
    bool monochrome = false;
    bool noHighlights = false;
    bool noOwnLight = false;
    bool isSolid = false; // however clear the material is
    bool lightingEffects = false;
    bool mirrorsNothing = false; // there are no surroundings
    float printThreshold = -1; // what is less opaque isn't printed. Negative: no print is previewed
    bool printVolume = false;  // the volume of a print is shown
    bool showsRepairs = false;
};

struct QelLightingLook {
    QelVector3 ambient = {0, 0, 0}; // of the material that takes the scene's ambient light
    float skyIntensity = 0;         // of an image-based light that is on
    bool monochrome = false;
    bool receivesShadows = true;
    bool hurries = false;                  // the frame is needed at once: shadows are coarser
    uint32_t shadowNoise = kQelGLNoObject; // turns the samples of soft shadows
    QelVector2 tileOrigin = {0, 0};        // in the picture, whose pixels the noise belongs to
    std::optional<QelSSEMatrix> mirror;    // lights stand behind the mirror too
};

// The image that surrounds the scene.
struct QelSurfaceSky {
    uint32_t image = kQelGLNoObject;        // latitude-longitude
    uint32_t blurredImage = kQelGLNoObject; // more and more blurred from slice to slice
    QelSSEMatrix eyeToImage = QelSSEMatrix::Identity();
    QelSSEMatrix placement = QelSSEMatrix::Identity(); // of texture coordinates in the image
    QelVector3 color = {1, 1, 1}; // times the intensity of the light; white for a material's own
    float highlights = 0;         // how much of the image's light shows as highlights
    QelVector3 lightColor = {0, 0, 0};
    QelVector3 shine = {0, 0, 0}; // the light's colour times its intensity; black while it is off
    bool lightingEffects = false; // the host's lighting-effects filter is running
    // The light from all sides, for a normal n as n * M * n. None: there is no such light.
    std::optional<std::array<QelSSEMatrix, 3>> irradiance;
    QelSSEMatrix eyeToLight = QelSSEMatrix::Identity(); // turns that normal
};

// The image behind the scene, for programs of a host that look it up.
struct QelSurfaceBackdrop {
    uint32_t image = kQelGLNoObject;
    QelSSEMatrix eyeToImage = QelSSEMatrix::Identity();
    bool isAllAround = false; // else it is a picture in the frame
};

// What a ground plane mirrors.
struct QelSurfaceMirror {
    float4 colorAndOpacity = {0, 0, 0, 1};
    QelSSEMatrix worldToImage = QelSSEMatrix::Identity(); // to clip space
    uint32_t image = kQelGLNoObject;
    uint32_t depth = kQelGLNoObject;
    float4 groundPlane = float4(0.0f); // in the world
    uint32_t width = 1;
    uint32_t height = 1;
    float blur = 0; // of what a wholly rough surface mirrors, in pixels of the picture
};
