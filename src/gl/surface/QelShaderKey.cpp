#include "gl/surface/QelShaderKey.h"

#include "base/QelLog.h"

namespace {

void define(std::string& lines, const std::string& name) { lines += "#define " + name + "\n"; }

void defineIf(std::string& lines, bool wanted, const char* name) {
    if (wanted) define(lines, name);
}

bool isOn(QelShaderChoice choice, bool isUseful) {
    return choice == QelShaderChoice::kAutomatic ? isUseful : choice == QelShaderChoice::kOn;
}

std::string lightingDefines(const QelShaderKey& key) {
    const auto& maps = key.maps;
    const bool shines =
        key.hasSpecularColor || maps[QelSpecularColorMap] || maps[QelSpecularExponentMap];
    const bool variesInFaces =
        maps[QelBumpMap] || maps[QelNormalMap] || maps[QelSpecularExponentMap];
    std::string lines;
    define(lines, "ENABLE_LIGHTING");
    define(lines, "NUMBER_OF_LIGHTS " + std::to_string(key.lightCount));
    lines += QelLightDefines(key.lights);
    defineIf(lines, isOn(key.specular, shines), "ENABLE_SPECULAR_HIGHLIGHTS");
    define(lines, isOn(key.fragmentLighting, variesInFaces) ? "ENABLE_FRAGMENT_LIGHTING"
                                                            : "ENABLE_VERTEX_LIGHTING");
    defineIf(lines, key.spotlights, "ENABLE_SPOTLIGHTS");
    define(lines, "ENABLE_ANGULAR_FALOFF");
    defineIf(lines, key.attenuation, "ENABLE_ATTENUATION");
    defineIf(lines, key.twoSided, "ENABLE_TWO_SIDED_LIGHTING");
    return lines;
}

const char* passDefine(QelSurfacePass pass) {
    switch (pass) {
        case QelSurfacePass::kLighting:
            return "LIGHTING_PASS_SHADER";
        case QelSurfacePass::kEnvironment:
            return "ENVIRONMENT_PASS_SHADER";
        case QelSurfacePass::kOpacityAndOwnLight:
            return "OPACITY_SELF_ILLUM_PASS_SHADER";
        case QelSurfacePass::kSingle:
            break;
    }
    return "SINGLE_PASS_SHADER";
}

} // namespace

std::string QelLightDefines(const QelLightTally& lights) {
    std::string lines;
    define(lines, "NUMBER_OF_ACTIVE_INFINITE_LIGHTS " + std::to_string(lights.infinite));
    define(lines, "NUMBER_OF_ACTIVE_SPOT_LIGHTS " + std::to_string(lights.spot));
    define(lines, "NUMBER_OF_ACTIVE_POINT_LIGHTS " + std::to_string(lights.point));
    defineIf(lines, lights.shadows, "ENABLE_GL_SHADOWS");
    defineIf(lines, lights.softShadows, "ENABLE_GL_SOFT_SHADOWS");
    return lines;
}

std::string QelMapDefines(const std::array<bool, kMax3DMapTypes>& maps) {
    std::string lines;
    for (size_t slot = 0; slot < maps.size(); ++slot) {
        if (!maps[slot]) continue;
        std::string line;
        define(line, std::string("ENABLE_") + kQelMapTypeNames[slot]);
        QelLogPrint("MAPS: Enabling '%s' with %s", kQelMapTypeNames[slot], line.c_str());
        lines += line;
    }
    return lines;
}

std::string QelShaderDefines(const QelShaderKey& key) {
    std::string lines;
    define(lines, "CONDITIONAL_SHADER_COMPILATION");
    if (key.lightCount == 0) {
        define(lines, "ZERO_LIGHTS");
        lines += QelLightDefines({});
    }
    if (key.lightCount > 0) lines += lightingDefines(key);
    lines += QelMapDefines(key.maps);
    if (key.geometryPreview) {
        define(lines, "DREVANE_GEOMETRY_PREVIEW 1");
    } else {
        define(lines, "ENABLE_ROUGHNESS");
        defineIf(lines, key.maps[QelSphereEnvironmentMap], "ENABLE_IBL_SPECULAR_HIGHLIGHTS");
        define(lines, "ENABLE_ADVANCED_REFRACTION_REFLECTION 1");
    }
    defineIf(lines, !key.skyLight, "NO_SKY_LIGHT");
    defineIf(lines, !key.isCut, "NO_CLIPPING");
    defineIf(lines, !key.repairs, "NO_REPAIRS");
    defineIf(lines, key.alphaForOpacityMap, "USE_ALPHA_FOR_OPACITY_MAP");
    defineIf(lines, key.volumeBumpNoise, "HAS_VOLUME_BUMP_NOISE");
    defineIf(lines, key.bump2, "QEL_BUMP_2");
    defineIf(lines, key.depthPeeling, "ENABLE_DEPTH_PEELING");
    defineIf(lines, key.alphaPremultiply, "ENABLE_ALPHA_PREMULTIPLY");
    defineIf(lines, key.bumpMethod != QelBumpMethod::kPrepared, "GPU_BUMP_GRADIENT_CALCULATION");
    define(lines, key.bumpMethod == QelBumpMethod::kCentralDifferences ? "BUMP_CENTRAL_DIFFERENCE"
                                                                       : "BUMP_FORWARD_DIFFERENCE");
    define(lines, passDefine(key.pass));
    defineIf(lines, key.textureTrigFunctions, "USE_TEXTURE_TRIG_FUNCTIONS");
    return lines;
}
