#include "gl/surface/QelCgSurfaceShader.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "math/QelScalar.h"
#include "scene/material/QelMaterials.h"

namespace {

constexpr auto kFragment = QelCgStage::kFragment;

// The images of a material that programs read. Other slots have no name in a program.
struct MapName {
    QelMapType slot;
    const char* name;
};
constexpr MapName kMapNames[] = {
    {QelDiffuseMap, "diffuse_texture"},
    {QelSphereEnvironmentMap, "environment_texture"},
    {QelBumpMap, "bump_gradient_texture"},
    {QelSpecularColorMap, "specular_intensity_texture"},
    {QelOpacityMap, "object_opacity_texture"},
    {QelSpecularExponentMap, "specular_exponent_texture"},
    {QelSelfIlluminationMap, "self_illumination_texture"},
    {QelReflectivityMap, "reflectivity_texture"},
    {QelNormalMap, "normal_map_texture"},
    {QelRoughnessMap, "roughness_texture"},
};

QelSSEMatrix inverse(const QelSSEMatrix& m) {
    const auto result = Inverse(m);
    QEL_ASSERT(result, "A matrix for the surface program can't be inverted");
    return result.value_or(QelSSEMatrix::Identity());
}

float4 grey(const float4& color) {
    const float brightest = std::max({color.x, color.y, color.z});
    return {brightest, brightest, brightest, color.w};
}

std::string indexed(const char* name, int index) {
    return std::string(name).append("[").append(std::to_string(index)).append("]");
}

// A number that isn't one would blacken or hide all that it touches.
float sound(float value) { return std::isfinite(value) ? value : 0; }
QelVector3 sound(const QelVector3& color) {
    return {sound(color.x), sound(color.y), sound(color.z)};
}

float4 withAlpha(const QelVector3& color, float alpha) {
    return {color.x, color.y, color.z, alpha};
}

QelShaderSource sourceFor(const QelShaderKey& key, bool useCg) {
    constexpr const char* kSurfaces = "surface_shaders.cg";
    const std::string defines = QelShaderDefines(key);
    switch (key.program) {
        case QelSurfaceProgram::kShadowCaster:
            return {kSurfaces, "vertMain", "shadowCasterMain", defines};
        case QelSurfaceProgram::kShadowTint:
            return {kSurfaces, "vertMain", "shadowTintMain", defines};
        case QelSurfaceProgram::kPaintMask:
            return {"uv_shaders.cg", "paintMaskVertex", "paintMaskFrag", defines};
        case QelSurfaceProgram::kUnlit:
            return {kSurfaces, "vertMain", "fragMainUnlit", defines};
        case QelSurfaceProgram::kLit:
            break;
    }
    if (useCg) return {kSurfaces, "vertMain", "fragMain", defines};
    return {nullptr, "surface_shader_vertex.glsl", "surface_shader_fragment.glsl", defines};
}

// How many texels each light may read, so that all of them together stay affordable.
float shadowLookupBudget(const QelGLLightShadowMap& map, bool hurries) {
    constexpr int kForAll = 1024, kForAllInHurry = 32, kFewest = 16;
    constexpr uint32_t kBest = 5;
    if (map.mapCount == 0) return 256;
    const int mapCount = static_cast<int>(map.mapCount);
    if (hurries) return static_cast<float>(kForAllInHurry / mapCount);
    const int wanted =
        map.quality >= 1 && map.quality <= kBest ? kFewest << (map.quality - 1) : kFewest;
    return static_cast<float>(std::min(wanted, kForAll / mapCount));
}

// A host's program only asks whether a place is farther away than what the map shows. So that no
// surface shadows itself, all places are a little nearer to the light: for a lamp among them by a
// part of their distance, for a sun by a part of the map's depth. Where there is no map, everything
// is before it.
QelSSEMatrix forPlainComparison(const QelGLLightShadowMap& map, size_t face, bool isSun) {
    constexpr float kNearer = 0.006f;
    if (!(map.faces[face].bounds.z > 0))
        return QelSSEMatrix::Translation(0, 0, -2) * QelSSEMatrix::Scaling(0, 0, 0);
    // How evenly the depths lie. A lamp far away is like a sun.
    const float evenness = isSun ? 1 : map.farDistance > 0 ? map.nearDistance / map.farDistance : 0;
    return QelSSEMatrix::Translation(0, 0, -kNearer * (1 + evenness)) *
           QelSSEMatrix::Scaling(1, 1, 1 + kNearer * (1 - evenness)) * map.faces[face].worldToMap;
}

// How fast the edge of a shadow widens on the map with the distance from what throws it.
float sunReach(const QelGLLightShadowMap& map, float degrees) {
    constexpr float kMostDegrees = 80;
    if (!(map.shownWidth > 0)) return 0;
    return std::tan(QelDegToRad(std::min(degrees, kMostDegrees))) * 2 / map.shownWidth;
}

} // namespace

std::unique_ptr<QelCgSurfaceShader> QelCgSurfaceShader::Generate(QelShaderProviderCallback provider,
                                                                 const QelShaderKey& key,
                                                                 bool useCg) {
    const QelShaderSource source = sourceFor(key, useCg);
    static int gPrograms = 0; // only used on the host's calling thread, like all of OpenGL
    QelLogPrint("Shader generation %d: \n", ++gPrograms);
    QelLogPrint("Defines\n%s\n", source.defines.c_str());
    std::unique_ptr<QelCgShader> program = QelCgShader::Load(provider, source);
    if (!program) return nullptr;
    return std::make_unique<QelCgSurfaceShader>(std::move(program), key);
}

QelCgSurfaceShader::QelCgSurfaceShader(std::unique_ptr<QelCgShader> program,
                                       const QelShaderKey& key)
    : fProgram(std::move(program)), fKey(key), fParameters(*fProgram) {
    for (const auto& [slot, name] : kMapNames) {
        const std::string sampler = name;
        fMaps[slot] = {fProgram->Find(kFragment, sampler),
                       fProgram->Find(kFragment, sampler + "_matrix"),
                       fProgram->Find(kFragment, sampler + "_range")};
    }
    for (int i = 0; i < key.lights.infinite; ++i)
        fInfiniteLights.push_back(FindLight("infiniteLights", i, 1));
    for (int i = 0; i < key.lights.spot; ++i)
        fSpotLights.push_back(FindLight("spotLights", i, 1));
    for (int i = 0; i < key.lights.point; ++i)
        fPointLights.push_back(FindLight("pointLights", i, 6));
    SetBumpPreview(true, true);
}

QelCgSurfaceShader::LightParameters QelCgSurfaceShader::FindLight(const char* kind, int index,
                                                                  int faceCount) {
    const std::string light = indexed(kind, index) + ".";
    const auto find = [&](const std::string& name) {
        return fProgram->Find(kFragment, light + name);
    };
    LightParameters parameters = {find("position"),  find("specular"),    find("direction"),
                                  find("angle_cos"), find("attenuation"), find("color"),
                                  find("shadow"),    find("diffuse"),     find("shadowFactor")};
    const QelShaderParameter shadowMap = find("shadowMap");
    if (shadowMap) fLightShadowMaps.push_back(shadowMap);
    for (int face = 0; face < faceCount; ++face) {
        const std::string number = faceCount > 1 ? indexed("", face) : "";
        const std::string view = (faceCount > 1 ? "views" : "view") + number + ".";
        parameters.maps.push_back({find(view + "toMap"), find(view + "toWorld"),
                                   find(view + "toAtlas"), find(view + "bounds")});
        parameters.hostMaps.push_back(
            {find("worldToShadowMapMatrix" + number), find("shadowMapToWorldMatrix" + number),
             find("localShadowBufferToGlobalShadowBufferUVTransformationMatrix" + number),
             find("uvLocalShadowBoundaries" + number)});
    }
    return parameters;
}

void QelCgSurfaceShader::SetTransforms(const QelSurfaceTransforms& transforms) {
    const QelSSEMatrix modelViewProj = transforms.projection * transforms.modelView;
    const QelSSEMatrix fromEye = inverse(transforms.modelView);
    const float side = transforms.flipNormals ? -1.0f : 1.0f;
    Set(fParameters.modelViewProj, modelViewProj);
    Set(fParameters.modelView, transforms.modelView);
    Set(fParameters.modelViewIT, Transposed(fromEye));
    Set(fParameters.normalMultiplier, side, side, side);
    Set(fParameters.fragmentModelViewIT, Transposed(fromEye));
    Set(fParameters.fragmentModelViewInverted, fromEye);
    if (fParameters.inverseMVP) Set(fParameters.inverseMVP, inverse(modelViewProj));
}

void QelCgSurfaceShader::SetView(const QelSurfaceView& view) {
    const QelSSEMatrix eyeToWorld = inverse(view.worldToEye);
    Set(fParameters.modelViewCamera, view.worldToEye);
    Set(fParameters.fragmentModelViewCamera, view.worldToEye);
    Set(fParameters.eyeToWorld, eyeToWorld);
    Set(fParameters.eyeToUnitBox, view.worldToUnitBox * eyeToWorld);
    Set(fParameters.worldToUV, view.worldToUV);
    Set(fParameters.boxDiagonal, view.sceneDiagonal);
    Set(fParameters.clippingPlane, view.clipPlane);
    Set(fParameters.mirrorClippingPlane, view.mirrorPlane);
    const float flatness = view.strokes ? -1 : view.flatShading ? 1 : 0;
    Set(fParameters.forceFlatShading, flatness, view.orthographic ? 1.0f : 0.0f);
    Set(fParameters.multipliesByAlpha, view.multipliesByAlpha ? 1.0f : 0.0f);
}

bool QelCgSurfaceShader::CanMultiplyByAlpha() const { return bool(fParameters.multipliesByAlpha); }

bool QelCgSurfaceShader::CanShadeFlat() const {
    return fKey.lightCount < 1 || fParameters.forceFlatShading;
}

void QelCgSurfaceShader::SetMaterial(const QelMaterial& material, const QelMaterialLook& look) {
    const float opacity = look.isSolid ? 1 : 1 - sound(material.transparency);
    const auto color = [&](const QelVector3& c) {
        const float4 own = withAlpha(sound(c), opacity);
        return look.monochrome ? grey(own) : own;
    };
    // The sliders' defaults, 100, 100, 0 and 1400, change nothing.
    const float* sliders = material.leParams;
    const float exposure = look.lightingEffects ? sliders[0] / 100 : 1;
    const QelVector3& ambient = material.ambient;
    const QelVector3& light = look.ambientLight;

    Set(fParameters.diffuse, color(material.diffuse));
    Set(fParameters.ambient, 0.0f, 0.0f, 0.0f, opacity);
    Set(fParameters.emission, color({ambient.x * exposure * light.x, ambient.y * exposure * light.y,
                                     ambient.z * exposure * light.z}));
    float4 ownLight = color(material.emissive);
    ownLight.w = look.noHighlights ? 2.0f : look.noOwnLight ? 0.0f : 1.0f;
    Set(fParameters.ownLight, ownLight);
    Set(fParameters.specular, color(look.noHighlights ? QelVector3{0, 0, 0} : material.specular));
    Set(fParameters.shininess, QelShininessToSpecularExponent(sound(material.shininess)));
    Set(fParameters.reflectivity, look.mirrorsNothing ? 0 : sound(material.reflection));
    Set(fParameters.opacity, opacity);
    Set(fParameters.ior, sound(material.ior));
    Set(fParameters.roughness, QelRemapRoughnessStrength(sound(material.roughness)), 0.0f, 0.0f,
        0.0f);
    if (look.lightingEffects)
        Set(fParameters.lightingEffects, exposure, (sliders[1] + 100) / 200,
            (sliders[2] + 100) / 100, (sliders[3] + 100) / 200 * 0.13333334f);
    else
        Set(fParameters.lightingEffects, 1.0f, 1.0f, 1.0f, 1.0f);
    fRefractionFlag = {fRefractionFlag.x, look.printThreshold, look.printVolume ? 1.0f : 0.0f,
                       look.showsRepairs ? 1.0f : 0.0f};
    Set(fParameters.refractionFlag, fRefractionFlag);
}

void QelCgSurfaceShader::SetLights(std::span<const QelGLCachedLight> lights,
                                   const QelLightingLook& look) {
    const QelVector3 scene = lights.empty() ? QelVector3{0, 0, 0} : lights.front().ambient;
    Set(fParameters.globalAmbient, scene.x * look.ambient.x, scene.y * look.ambient.y,
        scene.z * look.ambient.z, look.skyIntensity);
    Set(fParameters.tileOrigin, look.tileOrigin.x, look.tileOrigin.y);

    // A light that was added after the program was compiled has no place in it.
    size_t infinite = 0, spot = 0, point = 0;
    const auto setNext = [&](const std::vector<LightParameters>& places, size_t* next,
                             const QelGLCachedLight& light) {
        if (*next < places.size()) SetLight(places[(*next)++], light, look);
    };
    for (const QelGLCachedLight& light : lights) {
        if (light.light.type == kQelLightInfinite) setNext(fInfiniteLights, &infinite, light);
        if (light.light.type == kQelLightSpot) setNext(fSpotLights, &spot, light);
        if (light.light.type == kQelLightPoint) setNext(fPointLights, &point, light);
    }

    BindShadowMaps(lights, look);
}

void QelCgSurfaceShader::BindShadowMaps(std::span<const QelGLCachedLight> lights,
                                        const QelLightingLook& look) {
    if (const QelGLLightShadowMap* map = QelFindShadowMap(lights))
        SetShadowAtlas(*map, look.hurries);
    SetShadowNoise(look.shadowNoise);
    QelGLErrorCheckpoint();
}

void QelCgSurfaceShader::SetLight(const LightParameters& parameters, const QelGLCachedLight& light,
                                  const QelLightingLook& look) {
    const QelSSEMatrix mirror = look.mirror.value_or(QelSSEMatrix::Identity());
    const float4 black(0, 0, 0, 1);
    float4 color = look.monochrome ? grey(light.color) : light.color;
    // Programs add the light of the sky by themselves. Those of hosts don't know how to shadow it.
    const float4 lamp = light.isOfSky ? black : color;
    if (light.isOfSky) color.w = 0;
    fProgram->Set(parameters.position, mirror * light.position);
    fProgram->Set(parameters.color, color);
    fProgram->Set(parameters.diffuse, lamp);
    fProgram->Set(parameters.specular, lamp);
    fProgram->Set(parameters.direction, mirror * light.target);
    fProgram->Set(parameters.cone, light.cone);
    fProgram->Set(parameters.attenuation, light.attenuation);
    SetShadow(parameters, light, look.receivesShadows);
}

void QelCgSurfaceShader::SetShadow(const LightParameters& parameters, const QelGLCachedLight& light,
                                   bool isReceived) {
    const QelGLLightShadowMap& map = light.shadowMap;
    const float softness = light.light.softness;
    const bool isShadowed =
        isReceived && map.atlas != kQelGLNoObject && QelLightCastsShadows(light.light);
    // Which shadows: none, those of solid things, of all things, of all things apart.
    const float kind = !isShadowed                            ? 0
                       : map.tintAtlas == kQelGLNoObject      ? 1
                       : map.firstTintAtlas == kQelGLNoObject ? 2
                                                              : 3;
    // From the middle of a sun to its edge. Our own programs show it as large as the ray tracer.
    constexpr float kDegreesPerSoftness = 1.8f, kDegreesForHosts = 0.9f;
    const bool isSun = light.light.type == kQelLightInfinite;
    const float lampReach = softness / 50 * light.sceneDiagonal;
    const float hostUnit = fProgram->IsCg() ? static_cast<float>(map.width) / 2 : 1; // texels
    fProgram->Set(parameters.shadow, softness / 10,
                  isSun ? sunReach(map, softness * kDegreesPerSoftness) : lampReach, kind);
    fProgram->Set(parameters.shadowFactor, map.tileFraction, softness / 10,
                  isSun ? sunReach(map, softness * kDegreesForHosts) * hostUnit : lampReach,
                  isShadowed ? 1 : 0);
    const auto set = [&](const ShadowMapParameters& place, const QelGLLightShadowMap::Face& face,
                         const QelSSEMatrix& worldToMap) {
        fProgram->Set(place.worldToMap, worldToMap);
        fProgram->Set(place.mapToWorld, face.mapToWorld);
        fProgram->Set(place.mapToAtlas, face.mapToAtlas);
        fProgram->Set(place.bounds, face.bounds);
    };
    for (size_t i = 0; i < parameters.maps.size(); ++i) {
        set(parameters.maps[i], map.faces[i], map.faces[i].worldToMap);
        set(parameters.hostMaps[i], map.faces[i], forPlainComparison(map, i, isSun));
    }
}

void QelCgSurfaceShader::SetShadowAtlas(const QelGLLightShadowMap& map, bool hurries) {
    Set(fParameters.shadowLookupBudget, shadowLookupBudget(map, hurries));
    const bool hasSize = map.width > 0 && map.height > 0;
    QEL_ASSERT(hasSize, "The shadow map has no size");
    Set(fParameters.shadowMapTexel, hasSize ? 1 / static_cast<float>(map.width) : 1,
        hasSize ? 1 / static_cast<float>(map.height) : 1);
    const auto setAtlas = [&](QelShaderParameter sampler, uint32_t texture) {
        if (!fProgram->SetTexture(sampler, texture)) return false;
        // The program compares the depths itself.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        return true;
    };
    for (const auto& [tint, atlas] : {std::pair{fParameters.shadowTint, map.tintAtlas},
                                      std::pair{fParameters.shadowFirst, map.firstTintAtlas}})
        if (!setAtlas(tint, atlas)) fProgram->ClearTexture(tint);
    bool isRead = setAtlas(fParameters.shadowMap, map.atlas);
    for (const QelShaderParameter sampler : fLightShadowMaps)
        isRead |= setAtlas(sampler, map.atlas);
    if (!isRead) return;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_NONE);
    glTexParameteri(GL_TEXTURE_2D, GL_DEPTH_TEXTURE_MODE, GL_INTENSITY);
}

void QelCgSurfaceShader::SetSky(const QelSurfaceSky& sky) {
    const auto [red, green, blue] = sky.irradiance.value_or(std::array<QelSSEMatrix, 3>{});
    Set(fParameters.reflectionTransform, sky.eyeToImage);
    Set(fParameters.irradianceTransform, sky.eyeToLight);
    Set(fParameters.irradianceRed, red);
    Set(fParameters.irradianceGreen, green);
    Set(fParameters.irradianceBlue, blue);
    const bool hasBlurredImage =
        fProgram->SetTexture(fParameters.blurredEnvironment, sky.blurredImage);
    Set(fParameters.hasBlurredEnvironment, hasBlurredImage ? 1.0f : 0.0f);
    Set(fParameters.mirroredColor, withAlpha(sky.color, hasBlurredImage ? sky.highlights : 0));
    Set(fParameters.environmentColor, withAlpha(sky.shine, 0));
    Set(fParameters.unscaledLightColor,
        withAlpha(sky.lightColor, sky.lightingEffects ? -1.0f : 1.0f));
    fProgram->SetTexture(fMaps[QelSphereEnvironmentMap].sampler, sky.image);
    fProgram->Set(fMaps[QelSphereEnvironmentMap].placement, sky.placement);
}

void QelCgSurfaceShader::SetBackdrop(const QelSurfaceBackdrop& backdrop) {
    const bool hasImage = fProgram->SetTexture(fParameters.backdrop, backdrop.image);
    fRefractionFlag.x = hasImage && backdrop.isAllAround ? 1.0f : 0.0f;
    Set(fParameters.refractionFlag, fRefractionFlag);
    Set(fParameters.refractionTransform, backdrop.eyeToImage);
    Set(fParameters.backdropPlacement, QelSSEMatrix::Identity());
}

void QelCgSurfaceShader::SetMirror(const QelSurfaceMirror& mirror) {
    const auto width = static_cast<float>(mirror.width), height = static_cast<float>(mirror.height);
    Set(fParameters.mirrorTransform, mirror.worldToImage);
    Set(fParameters.groundPlane, mirror.groundPlane);
    Set(fParameters.mirrorSize, width, height, 1 / width, 1 / height);
    Set(fParameters.mirrorBlur, mirror.blur);
    fProgram->SetTexture(fParameters.mirrorDepth, mirror.depth);
    const bool hasImage = fProgram->SetTexture(fParameters.mirrorImage, mirror.image);
    float4 color = mirror.colorAndOpacity;
    if (!hasImage) color.w = 0;
    Set(fParameters.mirrorColor, color);
    if (!hasImage) return;
    // The image's owner provides the levels.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
}

void QelCgSurfaceShader::SetMap(QelMapType slot, uint32_t texture, const QelSSEMatrix& placement,
                                QelVector2 range) {
    fProgram->SetTexture(fMaps[slot].sampler, texture);
    fProgram->Set(fMaps[slot].placement, placement);
    fProgram->Set(fMaps[slot].range, range.x, range.y, 0, 0);
}

void QelCgSurfaceShader::ClearMap(QelMapType slot) { fProgram->ClearTexture(fMaps[slot].sampler); }

void QelCgSurfaceShader::SetBump(int width, int height, float strength) {
    Set(fParameters.bumpTexel, 1 / static_cast<float>(std::max(width, 1)),
        1 / static_cast<float>(std::max(height, 1)), 0.0f, 0.0f);
    Set(fParameters.bumpStrength, sound(strength));
}

void QelCgSurfaceShader::SetPrintedBump(float halfRange, float mean, float lowest, float highest) {
    constexpr float kSmallest = 1e-8f;
    QEL_ASSERT(std::fabs(halfRange) >= kSmallest,
               "The bump map's half range is too small to divide by");
    Set(fParameters.printedBump, highest, lowest, mean, halfRange);
}

void QelCgSurfaceShader::SetVolumeNoise(uint32_t texture, const float4& parameters) {
    if (!fParameters.volumeNoise) return;
    if (fProgram->SetTexture(fParameters.volumeNoise, texture))
        Set(fParameters.volumeNoiseParameters, parameters);
}

void QelCgSurfaceShader::SetShadowOpacity(float opacity) {
    Set(fParameters.shadowOpacity, opacity, opacity, opacity, opacity);
}

void QelCgSurfaceShader::SetShadowNoise(uint32_t texture) {
    fProgram->SetTexture(fParameters.shadowNoise, texture);
}

void QelCgSurfaceShader::SetPaintSizes(QelVector2 screen, QelVector2 texture, float falloffStart,
                                       float falloffEnd) {
    Set(fParameters.screenSize, screen.x, screen.y);
    Set(fParameters.paintTextureSize, texture.x, texture.y, falloffStart, falloffEnd);
    Set(fParameters.textureSize, texture.x, texture.y);
}

void QelCgSurfaceShader::SetBumpPreview(bool showBumps, bool showNormals) {
    Set(fParameters.bumpPreview, showNormals ? 1.0f : 0.0f, showBumps ? 1.0f : 0.0f, 0.0f, 0.0f);
}
