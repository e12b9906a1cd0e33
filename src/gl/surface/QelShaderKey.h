#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "gl/surface/QelLightTally.h"
#include "records/QelMapType.h"

enum class QelSurfaceProgram : uint8_t { kLit, kUnlit, kPaintMask, kShadowCaster, kShadowTint };
enum class QelSurfacePass : uint8_t { kSingle, kLighting, kEnvironment, kOpacityAndOwnLight };
enum class QelBumpMethod : uint8_t { kPrepared, kForwardDifferences, kCentralDifferences };

// Automatic: where the material or one of its images has a use for it.
enum class QelShaderChoice : uint8_t { kOff, kOn, kAutomatic };

// Names one variant of the surface program. Materials with equal keys share a program.
struct QelShaderKey {
    QelSurfaceProgram program = QelSurfaceProgram::kLit;
    int32_t lightCount = 0; // -1: the program knows nothing of lights
    QelLightTally lights;
    QelShaderChoice fragmentLighting = QelShaderChoice::kOn; // otherwise in each vertex
    QelShaderChoice specular = QelShaderChoice::kOn;
    bool hasSpecularColor = false; // of the material, for an automatic choice
    bool spotlights = false;
    bool attenuation = true;
    bool twoSided = false;
    std::array<bool, kMax3DMapTypes> maps = {}; // by QelMapType: the program reads that image

    bool depthPeeling = false;
    bool alphaPremultiply = false;
    bool alphaForOpacityMap = false; // the opacity is the alpha of its image
    bool skyLight = true;            // light comes from all sides
    bool isCut = true;               // by a plane, or in a mirror
    bool repairs = true;             // are shown
    bool textureTrigFunctions = false;
    bool volumeBumpNoise = false;
    bool bump2 = false;
    bool geometryPreview = false;
    QelBumpMethod bumpMethod = QelBumpMethod::kCentralDifferences;
    QelSurfacePass pass = QelSurfacePass::kSingle;

    bool operator==(const QelShaderKey&) const = default;
};

// The "#define" lines that stand before the text of a program and choose the variant.
std::string QelShaderDefines(const QelShaderKey& key);
std::string QelLightDefines(const QelLightTally& lights);
std::string QelMapDefines(const std::array<bool, kMax3DMapTypes>& maps);
